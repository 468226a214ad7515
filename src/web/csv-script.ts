const id = 'csv-parser';

/** The parser, which its script leaves in the page's names. */
const parserInPage = (): unknown => (globalThis as { Papa?: unknown }).Papa;

/** Fetches the page's CSV parser on first use; whoever asks meanwhile waits for the same script. */
export function csvScript<Parser>(address: () => string): () => Promise<Parser> {
  let coming: Promise<Parser> | undefined;

  const load = (): Promise<Parser> =>
    new Promise((resolve, reject) => {
      const script = document.createElement('script');
      script.id = id;
      script.src = address();
      script.onload = () => resolve(parserInPage() as Parser);
      script.onerror = () => {
        script.remove();
        coming = undefined; // the next use tries again
        reject(new Error('Init failed'));
      };
      document.body.append(script);
    });

  return () =>
    (coming ??=
      document.getElementById(id) && parserInPage() ? Promise.resolve(parserInPage() as Parser) : load());
}
