import type { FileRef, HttpRequestOptions, HttpResponse, UrlRef } from '../../shared/files/contract.ts';
import { appendQuery, fieldsOf, headerOf, planRequest, type Field } from '../../shared/files/request-plan.ts';
import { decodeText } from '../../shared/files/text.ts';
import { ask } from '../files/entries.ts';
import type { EntryStorage } from '../files/entry-storage.ts';

/** Sends a request as a page can. Downloads and uploads need the storage of their file. */
export async function browserRequest(
  url: UrlRef,
  method: string,
  options: HttpRequestOptions = {},
  files?: Pick<EntryStorage, 'entryOf' | 'store'>,
): Promise<HttpResponse> {
  const plan = planRequest(method, options);
  const fields = fieldsOf(options.params);
  const address = plan.method === 'POST' ? url.url : appendQuery(url.url, fields);
  let content: XMLHttpRequestBodyInit | null = plan.body ?? null;
  if (plan.isForm) {
    const form = formOf(fields);
    if (method === 'UPLOAD') await addFile(form, options, files!);
    content = form;
  }

  const isDownload = method === 'DOWNLOAD';
  const request = new XMLHttpRequest();
  request.open(plan.method, address);
  request.responseType = isDownload ? 'arraybuffer' : (options.responseType ?? 'text');
  request.timeout = options.timeOut ?? 0;
  for (const [name, value] of Object.entries(plan.headers)) request.setRequestHeader(name, value);
  await answered(request, content, url, method === 'UPLOAD');

  const headers = headersOf(request);
  const response: HttpResponse = { status: request.status, headers, body: bodyOf(request, options, headers) };
  if (isDownload) await files!.store(options._file!, new Blob([response.body as BlobPart]));
  return response;
}

/** Fields without a name or a value are left out. */
export function formOf(fields: Field[]): FormData {
  const form = new FormData();
  for (const [name, value] of fields) if (name && value) form.append(name, value);
  return form;
}

async function addFile(
  form: FormData,
  { _file, _nameField = 'file', _fileName, _fileContentType: type }: HttpRequestOptions,
  files: {
    entryOf(file: FileRef): Promise<{ file(ok: (data: Blob) => void, fail: (error: unknown) => void): void }>;
  },
): Promise<void> {
  const entry = await files.entryOf(_file!);
  const data = await ask<Blob>((ok, fail) => entry.file(ok, fail));
  form.append(_nameField, data.slice(0, data.size, type ?? ''), _fileName);
}

/** Sends the request and waits for the whole answer. */
function answered(
  request: XMLHttpRequest,
  content: XMLHttpRequestBodyInit | null,
  url: UrlRef,
  isUpload: boolean,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = (reason: string): void => {
      reject(new Error(reason));
      request.abort();
    };
    // A listener on other requests would make the browser ask foreign servers for leave first.
    if (isUpload) {
      request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
        if (lengthComputable && url.onUploadProgress?.(loaded, total) === false) stop('upload stopped');
      };
    }
    request.onprogress = ({ lengthComputable, loaded, total }) => {
      const hook = url.onDownloadProgress?.bind(url);
      if (hook && !hook(loaded, lengthComputable ? total : undefined)) stop('download stopped');
    };
    request.ontimeout = () => reject(new Error('timeout request error'));
    request.onerror = () => reject(new Error('unknown error'));
    request.onload = () => resolve();
    request.send(content);
  });
}

/** The headers by name; of several with one name the last counts. */
function headersOf(request: XMLHttpRequest): Record<string, string> {
  const lines = request.getAllResponseHeaders().trim().split('\r\n').filter(Boolean);
  return Object.fromEntries(
    lines.map((line) => {
      const colon = line.indexOf(':');
      return [line.slice(0, colon).trim(), line.slice(colon + 1).trim()];
    }),
  );
}

/** The content as it came; of a download that asked for nothing else, a text is read in its own charset. */
function bodyOf(
  { response }: XMLHttpRequest,
  { responseType = 'text' }: HttpRequestOptions,
  headers: Record<string, string>,
): unknown {
  if (!(response instanceof ArrayBuffer)) return response;
  const bytes = new Uint8Array(response);
  const type = headerOf(headers, 'Content-Type') ?? '';
  const isText = /text|xml$|application\/json/.test(type);
  if (responseType !== 'text' || !isText) return bytes;
  const charset = /charset=["']?([^"';\s]+)/i.exec(type)?.[1];
  return decodeText(bytes, charset);
}
