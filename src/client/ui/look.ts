/**
 * Looks that come with data: names of classes or, as soon as there is a colon, style declarations. The result takes them
 * off again, and gives the node back what they covered.
 */
export function addLook(node: HTMLElement, look: string): () => void {
  if (!look.includes(':')) {
    const names = look.split(/\s+/).filter((name) => name && !node.classList.contains(name));
    node.classList.add(...names);
    return () => node.classList.remove(...names);
  }
  const { style: added } = document.createElement('i');
  const { style: former } = document.createElement('i');
  added.cssText = look;
  const names = [...added];
  copyStyle(names, node.style, former);
  copyStyle(names, added, node.style);
  return () => copyStyle(names, former, node.style);
}

function copyStyle(names: string[], from: CSSStyleDeclaration, to: CSSStyleDeclaration): void {
  for (const name of names) to.setProperty(name, from.getPropertyValue(name), from.getPropertyPriority(name));
}
