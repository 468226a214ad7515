/** What the functions that open popups take: the server's options, whose type is known by then. */
export type Opening<O extends { type: string }> = Omit<O, 'type'> & {
  type?: string;
  cbId?: string | undefined;
};

/** Adds what an app has written as the style of a popup: declarations when there is a colon in it, else a class. */
export function addStyle(node: HTMLElement, style?: string): void {
  if (!style) return;
  if (style.includes(':')) node.style.cssText += `;${style}`;
  else node.classList.add(...style.split(/\s+/).filter(Boolean));
}
