import type { Session } from '../core/session/session.ts';
import type { File } from '../fs/file.ts';
import type { HttpRequestOptions } from '../../shared/files/contract.ts';

/**
 * What only the cloud does for a device: pushes, and pages printed to PDF. The app process hands the real ones in; a page
 * has none of their code.
 */
export interface CloudFunctions {
  push(
    settings: PushSettings,
    message: PushMessage,
    targets: PushTarget | readonly PushTarget[],
    done?: (outcome?: unknown) => void,
  ): void;
  /** A new pair of keys for pushes to browsers; null where no pushes are sent. */
  generateKeys(mailTo?: string): VapidKeys | null;
  printData(app: Session, html: string, options: PdfOptions): Promise<File | string>;
  printURL(app: Session, url: string, options: PdfOptions): Promise<File | string>;
}

/** What an app may set on its notification proxy in place of the installation's own settings: paths of files. */
export interface PushSettings {
  readonly app: Session;
  /** The service account with which the Android push service knows the club. */
  gcmKey?: string;
  /** Certificate and key with which the iOS push service knows the app. */
  certPath?: string;
  keyPath?: string;
  /** False: the iOS service for apps under test. */
  production?: boolean;
}

export interface PushMessage {
  title?: string;
  body?: string;
  /** For the app itself. */
  payload?: object;
  sound?: string;
  badge?: number;
  [field: string]: unknown;
}

/** A phone's token, with "gcm-" or "apn-" before it, or a browser's subscription. */
export type PushTarget = string | WebPushTarget;

export interface WebPushTarget {
  token: { endpoint: string; keys: { p256dh: string; auth: string } };
  keys: VapidKeys;
}

export interface VapidKeys {
  publicKey: string;
  privateKey: string;
  /** Whom the push services may write to, as a "mailto:" address. */
  mailTo: string;
}

export interface PdfOptions {
  /** As "A4". */
  documentSize?: string;
  orientation?: 'portrait' | 'landscape';
  /** Where relative links lead. */
  base?: string;
  /** "base64" for the content itself; anything else writes a file. */
  type?: string;
  /** Below the app's files. */
  filename?: string;
  /** Of the request that fetches the page. */
  requestOptions?: HttpRequestOptions;
}

const unavailable = (): Promise<never> =>
  Promise.reject(new Error('This method is unavailable on offline application'));

export const cloud: CloudFunctions = {
  push: (_settings, _message, _targets, done) => done?.(new Error('Only the cloud sends pushes')),
  generateKeys: () => null,
  printData: unavailable,
  printURL: unavailable,
};
