/*
 * Has a script make documents from templates, and saves documents from the drive as files. A call
 * on a GAC goes through `start` to the function of the same name in `work`, which takes the OAuth
 * client from the instance and asks the service. `exec` and `downloadDOC` share the export step.
 * The token and the client made for it are the state that the calls have in common.
 */
import { createWriteStream } from 'node:fs';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { publish } from '../../core/namespace.ts';
import type { File } from '../../fs/file.ts';
import { replaceFile } from '../../fs/node/replace-file.ts';
import { defineOperations, start, type Maybe, type Operation } from '../operations.ts';
import { needPlace } from '../places.ts';
import { otherInstead, pathTo } from '../rest.ts';
import { settings } from '../settings.ts';
import {
  Account,
  askGoogle,
  fetchGoogle,
  refused,
  type AccountOptions,
  type AccountWith,
  type OAuthClient,
  type Token,
} from './oauth.ts';

/** How long the making of an exported file may take. */
const exportTime = 300_000;
/** The service itself ends a script after six minutes. */
const scriptTime = 370_000;

export interface GenerationOptions {
  /** The name of the template. */
  load: string;
  /** Path and name of the new document. */
  save: string;
  /** The values that it gets. */
  set?: unknown;
  scriptId: string;
  /** Runs the script as it was last edited. */
  devMode?: boolean;
  /** Gets the document, too. */
  export?: File;
  /** The kind of that file; without one it is a PDF. */
  format?: string;
}

/**
 * The calls as apps see them. The functions in `work` take the instance before these arguments.
 */
interface Operations {
  exec: Operation<[options: GenerationOptions], string>;
  downloadDOC: Operation<[file: File, docID: string, ...Maybe<string>], null>;
  getGdriveUrl: Operation<[docID: string], string>;
}

interface ScriptAnswer {
  error?: {
    details?: {
      errorMessage?: string;
      scriptStackTraceElements?: { function: string; lineNumber: number }[];
    }[];
  };
  response?: { result?: { id?: string } };
}

/** What went wrong in the script, in its own words. */
function scriptFailure({ error }: ScriptAnswer): string {
  // Only the first detail is told.
  const [detail] = error?.details ?? [];
  if (!detail) return 'Error while script execution';
  const trace = detail.scriptStackTraceElements?.map((place) => `${place.function}:${place.lineNumber} `);
  const stack = trace?.length ? `Script error stacktrace: ${trace.join('')}` : '';
  return `Script error message: ${detail.errorMessage}${stack}`;
}

async function exportFile(client: OAuthClient, id: string, format: string | undefined, place: string) {
  // An empty format counts as none, too.
  const wanted = format || 'application/pdf';
  const address = new URL(`${settings.google.drive}/drive/v3/${pathTo`files/${id}`}/export`);
  address.searchParams.set('mimeType', wanted);
  try {
    // The download is written to the path that `replaceFile` hands in, not to the final place
    // itself.
    await replaceFile(place, async (beside) => {
      const response = await fetchGoogle(client, address.href, exportTime);
      const type = response.headers.get('content-type') ?? '';
      // A text where another kind was asked for is not the document, such as "text/html" instead
      // of a PDF. Comparing beginnings lets "text/csv; charset=utf-8" pass for "text/csv". This
      // has to come before the body is read into the file.
      if (type.startsWith('text/') && !type.startsWith(wanted))
        throw otherInstead('service', await response.text());
      // Waits until the whole body is written, and rejects if reading or writing fails.
      await pipeline(Readable.fromWeb(response.body as ReadableStream), createWriteStream(beside));
    });
  } catch (error) {
    throw new Error(`Error during download: ${(error as Error).message}`, { cause: error });
  }
}

const work = {
  async exec(self: GAC, options?: GenerationOptions): Promise<string> {
    // Without options the call ends in the error about missing parameters, not in a TypeError.
    const { load, save, set, scriptId, devMode, export: file, format } = options ?? ({} as GenerationOptions);
    if (!load || !save) throw new Error('Missing parameters for the creation of document');
    const client = self.client();
    const address = `${settings.google.script}/v1/${pathTo`scripts/${scriptId}`}:run`;
    // The script's function gets one argument, and in it `load` and `save` have other names.
    const parameters = [{ templateName: load, filePath: save, set }];
    const body = { devMode: Boolean(devMode), function: 'exec', parameters };
    const run = askGoogle(client, address, { method: 'POST', body, limit: scriptTime });
    // Only a failed request is caught here. A script that fails gives an answer with `error` in
    // it, which is looked at below.
    const answer = (await run.catch((error: unknown) => {
      throw refused(error);
    })) as ScriptAnswer;
    // An answer without an id is a failure as well, even if it names no error.
    const id = answer.error ? undefined : answer.response?.result?.id;
    if (!id) throw new Error(scriptFailure(answer));
    // The document exists by now: if the export fails the call rejects, but the document stays.
    if (file) await exportFile(client, id, format, needPlace(file, 'write'));
    return id;
  },

  async downloadDOC(self: GAC, file: File, docID: string, format?: string): Promise<null> {
    const client = self.client();
    // `exec` has already made a request with its client when it exports; here the export is the
    // first, so the client is renewed beforehand.
    await client.renew();
    await exportFile(client, docID, format, needPlace(file, 'write'));
    return null;
  },

  async getGdriveUrl(self: GAC, docID: string): Promise<string> {
    const address = `${settings.google.drive}/drive/v3/${pathTo`files/${docID}`}`;
    // Asks for the one field that is read.
    const answer = await askGoogle(self.client(), address, { query: { fields: 'webViewLink' } });
    return (answer as { webViewLink: string }).webViewLink;
  },
};

const scopes = ['documents', 'drive', 'script.external_request'].map(
  (scope) => `https://www.googleapis.com/auth/${scope}`,
);

/** Makes documents from templates through a script of the app's own, in the account of somebody who has let the app in. */
export class GAC extends (Account as AccountWith<Operations>) {
  constructor(app: { readonly id: string }, options?: AccountOptions) {
    super(app, { cmd: 'gauth', scopes }, options);
  }

  get token(): Token | undefined {
    return this._token;
  }
  /**
   * A client from before may still hold the earlier token, so it goes together with it.
   */
  set token(token: Token | undefined) {
    this._token = token;
    this.oauth2Client = undefined;
  }
}
// The names come from `work`, so a new function there becomes an operation; its type belongs into
// `Operations`. The callback arrives apart from the arguments: `downloadDOC(file, id, done)` runs
// as `run(self, file, id)`.
defineOperations(GAC, Object.keys(work), (self, name, args, done) => {
  const run = work[name as keyof Operations] as (...all: unknown[]) => Promise<unknown>;
  return start(self, () => run(self, ...args), done);
});
publish('GAC', GAC);
