/**
 * What can be seen of a page and what its fields hold, a line for each node. Names that the page itself has given are told by
 * their order. It runs in browsers, too, so it uses nothing from outside.
 */
export function pictureOf(root: ParentNode, isKnown: (id: string) => boolean): string {
  const given: string[] = [];
  const nameOf = (id: string): string => {
    if (isKnown(id)) return id;
    if (!given.includes(id)) given.push(id);
    return `given ${given.indexOf(id)}`;
  };
  const sorted = (text: string, between: RegExp): string =>
    [...new Set(text.split(between))].sort().join(' ').trim();
  const names = /^(id|for|name|href|aria-.*by|aria-controls|aria-owns|data-parent|data-target|data-topic)$/;
  const look = (name: string, value: string): string => {
    if (name === 'class') return sorted(value, /\s+/);
    if (name === 'style') return sorted(value, /;\s*/);
    return names.test(name) ? value.replace(/[^\s#]+/g, nameOf) : value;
  };
  /** Two drawings hardly have the same. */
  const sumOf = (text: string): number =>
    new TextEncoder().encode(text).reduce((sum, one) => (sum * 31 + one) % 1e9, 0);
  const holds = ['value', 'checked', 'disabled', 'readOnly', 'indeterminate'] as const;

  const linesOf = (node: Node, depth: string): string[] => {
    if (node.nodeType === Node.TEXT_NODE) return node.textContent!.trim() ? [depth + node.textContent] : [];
    if (node.nodeType !== Node.ELEMENT_NODE) return [];
    const element = node as HTMLInputElement;
    const line = [depth + element.localName];
    for (const name of element.getAttributeNames().sort()) {
      const value = look(name, element.getAttribute(name)!);
      if (!/^(value|checked|selected)$/.test(name) && (value || !/^(class|style|title)$/.test(name)))
        line.push(`${name}=${value}`);
    }
    for (const name of holds) if (element[name]) line.push(`${name}=${element[name]}`);
    if (node instanceof HTMLCanvasElement) line.push(`drawn=${sumOf(node.toDataURL())}`);
    return [line.join(' '), ...[...node.childNodes].flatMap((child) => linesOf(child, `${depth} `))];
  };
  const shown = [...root.children].filter((node) => !node.matches('script, style, link'));
  return shown.flatMap((node) => linesOf(node, '')).join('\n');
}
