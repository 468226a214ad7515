/** Loads a script or style sheet into the launcher's page. False when it has not come. */
export function loadInto(node: HTMLScriptElement | HTMLLinkElement): Promise<boolean> {
  return new Promise((resolve) => {
    node.onload = () => resolve(true);
    node.onerror = () => resolve(false);
    document.head.append(node);
  });
}

export const loadScript = (address: string): Promise<boolean> =>
  loadInto(Object.assign(document.createElement('script'), { src: address }));
