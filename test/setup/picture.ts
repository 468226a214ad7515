/**
 * What can be seen of a page, and what its fields hold, as lines of text. It runs in browsers, too, so it uses nothing from
 * outside. Names that the page has given by itself are told by their order.
 */
export function pictureOf(root: ParentNode, isKnown: (id: string) => boolean): string {
  const own: string[] = [];
  const nameOf = (id: string): string => {
    if (isKnown(id)) return id;
    if (!own.includes(id)) own.push(id);
    return `own ${own.indexOf(id)}`;
  };
  const sorted = (text: string, between: RegExp): string =>
    [...new Set(text.split(between).filter(Boolean))].sort().join(' ');
  const look = (node: Element, name: string): string => {
    const value = node.getAttribute(name)!;
    if (name === 'class') return sorted(value, /\s+/);
    if (name === 'style') return sorted(value, /;\s*/);
    const isName = /^(id|for|name|href|aria-.*by|aria-controls|aria-owns|data-(parent|target))$/.test(name);
    return isName ? value.replace(/[^\s#]+/g, nameOf) : value;
  };
  const lines = (node: Node, deep: string): string[] => {
    if (node.nodeType === Node.TEXT_NODE) return node.textContent!.trim() ? [deep + node.textContent!] : [];
    if (node.nodeType !== Node.ELEMENT_NODE) return [];
    const element = node as HTMLInputElement;
    const names = element
      .getAttributeNames()
      .filter((name) => !['value', 'checked', 'selected'].includes(name));
    const looks = names.sort().map((name) => [name, look(element, name)]);
    const holds = (['value', 'checked', 'disabled', 'readOnly', 'indeterminate'] as const).map((name) => [
      name,
      element[name],
    ]);
    const all = [
      ...looks.filter(([name, value]) => value || !/class|style/.test(name!)),
      ...holds.filter(([, value]) => value),
    ];
    const line = [element.localName, ...all.map(([name, value]) => `${name}=${value}`)].join(' ');
    return [deep + line, ...[...node.childNodes].flatMap((child) => lines(child, `${deep} `))];
  };
  return [...root.children]
    .filter((node) => !node.matches('script, style, link'))
    .flatMap((node) => lines(node, ''))
    .join('\n');
}
