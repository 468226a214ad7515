import { X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import fs from 'node:fs/promises';
import http2, { type ClientHttp2Session } from 'node:http2';
import { patience } from '../rest.ts';
import { settings } from '../settings.ts';
import { lanes } from './lanes.ts';
import { renewed } from './renewed.ts';

/** Pushes to iPhones and iPads, over one connection for each certificate. */

/** How long a connection without work stays; the service takes many short ones for an attack. */
const idleTime = 60_000;

export interface IosAccess {
  certificate: string;
  key: string;
  production: boolean;
}

/** A phone for which the service takes no push; the message is its reason. */
export class IosRefusal extends Error {
  readonly device: string;
  readonly status: number;

  constructor(reason: string, device: string, status: number) {
    super(reason);
    this.device = device;
    this.status = status;
  }
}

interface Line {
  connection: ClientHttp2Session;
  /** The app's id. */
  topic: string;
  /** A push has got no answer: the other end may be gone. */
  isMute?: boolean;
}

const lines = new Map<string, Promise<Line>>();

/** Sends to all devices and gives the refusals; fails when the service can't be reached. */
export async function pushToIos(
  access: IosAccess,
  notification: object,
  devices: readonly string[],
): Promise<IosRefusal[]> {
  const body = JSON.stringify(notification);
  const answers = await Promise.all(
    devices.map((device) => lanes.run(() => pushToOne(access, device, body))),
  );
  return answers.filter((answer) => answer !== undefined);
}

const lineFor = (access: IosAccess): Promise<Line> =>
  renewed(
    lines,
    JSON.stringify(access),
    ({ connection, isMute }) => !isMute && !connection.closed && !connection.destroyed,
    () => connect(access),
  );

async function connect({ certificate, key, production }: IosAccess): Promise<Line> {
  const [cert, secret] = await Promise.all([certificate, key].map((file) => fs.readFile(file)));
  const topic = /^UID=(.+)$/m.exec(new X509Certificate(cert!).subject)?.[1] ?? '';
  const service = `https://api.${production ? '' : 'sandbox.'}push.apple.com`;
  const connection = http2.connect(settings.push.ios.url || service, { cert, key: secret });
  connection.on('error', () => {}); // the pushes that wait for it tell
  connection.setTimeout(idleTime, () => connection.destroy());
  return { connection, topic };
}

async function pushToOne(
  access: IosAccess,
  device: string,
  body: string,
  isSecond = false,
): Promise<IosRefusal | undefined> {
  const line = await lineFor(access);
  const request = line.connection.request({
    ':method': 'POST',
    ':path': `/3/device/${encodeURIComponent(device)}`,
    'apns-push-type': 'alert',
    ...(line.topic && { 'apns-topic': line.topic }),
  });
  let [status, text] = [0, ''];
  request.on('response', ({ ':status': code = 0 }) => (status = code));
  request.on('data', (piece) => (text += piece));
  const late = setTimeout(() => {
    line.isMute ||= !status;
    request.destroy(status ? undefined : new Error('The iOS push service does not answer'));
  }, patience);
  request.setEncoding('utf8').end(body);
  try {
    await once(request, 'close');
  } catch (error) {
    // The service ends connections now and then, and says what it has not begun with.
    const isUntouched = request.rstCode === http2.constants.NGHTTP2_REFUSED_STREAM;
    if (isUntouched && !isSecond) return await pushToOne(access, device, body, true);
    throw (error as Error).cause ?? error; // of a request that waited for the connection
  } finally {
    clearTimeout(late);
  }
  if (status === 200) return undefined;
  if (!status) throw new Error('The iOS push service has ended the connection');
  return new IosRefusal(/"reason"\s*:\s*"(\w+)"/.exec(text)?.[1] ?? `status ${status}`, device, status);
}
