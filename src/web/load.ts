/** Loads a script or style sheet into the page. False when it has not come, and then it leaves nothing there. */
export function loadInto(node: HTMLScriptElement | HTMLLinkElement): Promise<boolean> {
  return new Promise((resolve) => {
    node.onload = () => resolve(true);
    node.onerror = () => {
      node.remove();
      resolve(false);
    };
    document.head.append(node);
  });
}

export const loadScript = (address: string): Promise<boolean> =>
  loadInto(Object.assign(document.createElement('script'), { src: address }));
