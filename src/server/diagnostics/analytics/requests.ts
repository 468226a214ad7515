/*
 * Turns a command into one POST to the analytics server, with the command and key in the address
 * and the data as JSON in the body. Being a generator, it sends nothing until it is run; then it
 * returns the parsed answer or throws.
 */
import type { Waiting } from '../../../shared/coroutine.ts';
import type { HttpResponse } from '../../../shared/files/contract.ts';
import { processFiles } from '../process.ts';
import type { Analytics } from './analytics.ts';

export interface ServerRequest {
  cmd: string;
  data?: unknown;
  serverUrl?: string | undefined;
  appName?: string | undefined;
  autk?: string | undefined;
  urlParams?: Record<string, unknown> | undefined;
  /** Milliseconds for the answer; without it the caller waits as long as it takes. */
  timeOut?: number;
}

/** Sends a command to the analytics server and gives its answer. */
export function* postRequest(analytics: Analytics, request: ServerRequest): Waiting<unknown> {
  const files = processFiles();
  if (!files) throw new Error('The process has no file system yet');
  // A timeOut of 0 is left out like a missing one, since spreading 0 or undefined adds no field.
  const response = yield* files.url(addressOf(analytics, request)).post({
    body: JSON.stringify(request.data ?? {}),
    headers: { 'Content-Type': 'text/plain' },
    usePlugin: false,
    ...(request.timeOut && { timeOut: request.timeOut }),
  });
  return answerOf(response);
}

function addressOf(analytics: Analytics, request: ServerRequest): string {
  // Defaults stand in only for undefined; an empty text in the request is used as it is.
  const { serverUrl = analytics.serverUrl, appName = analytics.appName } = request;
  const parameters = {
    mode: 'rest',
    cmd: request.cmd,
    autk: request.autk ?? analytics.apiKey ?? '',
  };
  // A urlParams entry named like a fixed parameter does not replace it: both end up in the
  // address.
  const query = [...Object.entries(parameters), ...Object.entries(request.urlParams ?? {})]
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(String(value))}`)
    .join('&');
  return `${serverUrl}/${appName}?${query}`;
}

function answerOf({ status, body, error }: HttpResponse): unknown {
  if (error) throw error;
  if (!body) throw new Error(`The analytics server answered with status ${status} and nothing else`);
  let answer: unknown;
  try {
    answer = JSON.parse(String(body));
  } catch (cause) {
    throw new Error(String(body), { cause });
  }
  if (status === 200) return answer;
  // {"message":"m"} throws an Error saying m, {"code":3} is thrown as the object itself, and null
  // becomes an Error saying null.
  const { message } = (answer ?? {}) as { message?: unknown };
  throw message === undefined && typeof answer === 'object' && answer
    ? answer
    : new Error(String(message ?? answer));
}
