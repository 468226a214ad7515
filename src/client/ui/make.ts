/** Makes a page node with its classes and content. */
export function make<T extends string>(
  tag: T,
  className = '',
  ...content: (Node | string)[]
): T extends keyof HTMLElementTagNameMap ? HTMLElementTagNameMap[T] : HTMLElement {
  const node = document.createElement(tag);
  if (className) node.className = className;
  node.append(...content);
  return node as T extends keyof HTMLElementTagNameMap ? HTMLElementTagNameMap[T] : HTMLElement;
}
