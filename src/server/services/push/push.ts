import { existsSync } from 'node:fs';
import { generateRequestDetails, generateVAPIDKeys, WebPushError } from 'web-push';
import { Pace } from '../../../shared/counts.ts';
import { failureText } from '../../../shared/failure-text.ts';
import { log } from '../../core/process/log.ts';
import { later } from '../../core/process/turns.ts';
import type { PushMessage, PushSettings, PushTarget, VapidKeys, WebPushTarget } from '../../device/cloud.ts';
import { keep } from '../outbox.ts';
import { reach } from '../rest.ts';
import { settings } from '../settings.ts';
import { pushToAndroid } from './android.ts';
import { androidData, iosNotification } from './forms.ts';
import { pushToIos } from './ios.ts';
import { lanes } from './lanes.ts';

/** Where the iOS certificate and its key lie when nobody names them. */
const usual = { certificate: './cert/apn-prod.pem', key: './cert/apn-key.pem' };

/** For how long a browser's push service keeps a push, in seconds. */
const TTL = 60;

/**
 * Sends a message to phones and browsers. The callback hears each of the three services by itself: its answer or what went
 * wrong, and 0 when no target is of a known kind. What fails is also logged.
 */
export function push(
  proxy: PushSettings,
  message: PushMessage,
  targets: PushTarget | readonly PushTarget[],
  done?: (outcome?: unknown) => void,
): void {
  const list = [targets].flat() as PushTarget[];
  const phones = (prefix: string): string[] =>
    list.flatMap((target) =>
      typeof target === 'string' && target.startsWith(prefix) ? [target.slice(prefix.length)] : [],
    );
  const [android, ios] = [phones('gcm-'), phones('apn-')];
  const browsers = list.filter((target): target is WebPushTarget =>
    Boolean((target as Partial<WebPushTarget> | undefined)?.token?.endpoint),
  );
  const tell = (outcomes: Promise<unknown[]>): void => {
    const told = (all: unknown[]): void => all.forEach((one) => later(proxy.app, () => done?.(one)));
    outcomes.then(told, (error: unknown) => {
      warn(failureText(error));
      told([error]);
    });
  };
  if (android.length) tell(toAndroid(proxy, message, android));
  if (ios.length) tell(toIos(proxy, message, ios));
  if (browsers.length) tell(toBrowsers(message, browsers));
  if (!android.length && !ios.length && !browsers.length) done?.(0);
}

/** A new pair of keys for pushes to browsers. */
export const generateKeys = (mailTo?: string): VapidKeys => ({
  ...generateVAPIDKeys(),
  mailTo: mailTo || settings.push.contact,
});

/** A part of the token tells whose phone it is, and lets nobody else push there. */
const warn = (reason: string, target?: string): void =>
  log(
    'WARN',
    `A push has failed: ${reason}`,
    'App.Push',
    target ? { target: target.slice(0, 12) } : undefined,
  );

/** In seconds. */
const day = 86_400;
/** Kept pushes show whoever tries the app what phones would read: a few do, and all those of a season would fill the disk. */
const keptInDay = new Pace(200 / day, day);

async function kept(setting: string, message: PushMessage, phones: string[]): Promise<string> {
  const why = `the setting ${setting} is missing`;
  if (keptInDay.left() < 1) return why;
  keptInDay.allows(1);
  return keep('push', why, '.json', JSON.stringify({ message, phones }, null, 2));
}

async function toAndroid(
  { gcmKey }: PushSettings,
  message: PushMessage,
  phones: string[],
): Promise<unknown[]> {
  const account = gcmKey || settings.push.android.account;
  if (!account) return [await kept('PUSH_ANDROID_ACCOUNT', message, phones)];
  const answer = await pushToAndroid(account, androidData(message), phones);
  for (const [i, result] of answer.results.entries()) if ('error' in result) warn(result.error, phones[i]);
  return [answer];
}

async function toIos(proxy: PushSettings, message: PushMessage, phones: string[]): Promise<unknown[]> {
  const { ios } = settings.push;
  const certificate = proxy.certPath || ios.certificate;
  if (!certificate && !existsSync(usual.certificate))
    return [await kept('PUSH_IOS_CERTIFICATE', message, phones)];
  const access = {
    certificate: certificate || usual.certificate,
    key: proxy.keyPath || ios.key || usual.key,
    production: proxy.production ?? true,
  };
  try {
    const refusals = await pushToIos(access, iosNotification(message), phones);
    for (const refusal of refusals) warn(refusal.message, refusal.device);
    return [...refusals, 'completed'];
  } catch (error) {
    warn(failureText(error));
    return [failureText(error)];
  }
}

async function toBrowsers(message: PushMessage, targets: WebPushTarget[]): Promise<unknown[]> {
  const text = JSON.stringify(message);
  const sending = targets.map(async (target) => {
    try {
      await lanes.run(() => pushToOne(target, text));
    } catch (error) {
      const { statusCode, body } = error as Partial<WebPushError>;
      warn(statusCode ? `status ${statusCode}` : failureText(error), new URL(target.token.endpoint).host);
      throw statusCode
        ? `Error: status code:${statusCode} body: ${JSON.stringify(body)}`
        : failureText(error);
    }
  });
  try {
    await Promise.all(sending);
    return [undefined];
  } catch (failure) {
    return [failure];
  }
}

/** The library's own request would wait for ever for an answer that breaks off. */
async function pushToOne({ token, keys }: WebPushTarget, text: string): Promise<void> {
  const { mailTo: subject, publicKey, privateKey } = keys;
  const vapidDetails = { subject, publicKey, privateKey };
  const { method, headers, body } = generateRequestDetails(token, text, { vapidDetails, TTL });
  const { href } = Object.assign(new URL(token.endpoint), { protocol: 'https:' }); // whatever the browser says
  const answer = await reach('push service', href, { method, headers, body: new Uint8Array(body) });
  if (answer.ok) return await answer.body?.cancel();
  throw new WebPushError('', answer.status, {}, await answer.text(), href);
}
