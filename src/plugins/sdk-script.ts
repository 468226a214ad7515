/** Loads an outside service's script into the page. One that has not come leaves nothing behind and may be tried again. */
export async function loadSdk(address: string, id = ''): Promise<void> {
  const script = Object.assign(document.createElement('script'), { id, src: address });
  const loading = new Promise((resolve, reject) => {
    script.addEventListener('load', resolve);
    script.addEventListener('error', () => reject(new Error(`${address} has not loaded`)));
  });
  const first = document.querySelector('script');
  if (first) first.before(script);
  else document.head.append(script);
  try {
    await loading;
  } catch (error) {
    script.remove();
    throw error;
  }
}
