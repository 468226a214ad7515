/**
 * Looks that come with data: names of classes or, as soon as there is a colon, style declarations. The result takes them
 * off again.
 */
export function addLook(node: HTMLElement, look: string): () => void {
  if (!look.includes(':')) {
    const names = look.split(/\s+/).filter((name) => name && !node.classList.contains(name));
    node.classList.add(...names);
    return () => node.classList.remove(...names);
  }
  const { style } = document.createElement('i');
  style.cssText = look;
  for (const name of style) {
    node.style.setProperty(name, style.getPropertyValue(name), style.getPropertyPriority(name));
  }
  return () => {
    for (const name of style) node.style.removeProperty(name);
  };
}
