import { bytesToCharacters } from '../bytes.ts';

/** What a file's ending says about it. Files without a known ending are bytes. */

const texts: Record<string, string> = {
  html: 'text/html',
  htm: 'text/html',
  css: 'text/css',
  js: 'text/javascript',
  mjs: 'text/javascript',
  json: 'application/json',
  map: 'application/json',
  manifest: 'text/cache-manifest',
  webmanifest: 'application/manifest+json',
  svg: 'image/svg+xml',
  xml: 'application/xml',
  txt: 'text/plain',
  csv: 'text/csv',
};

const others: Record<string, string> = {
  wasm: 'application/wasm',
  woff: 'font/woff',
  woff2: 'font/woff2',
  ttf: 'font/ttf',
  ico: 'image/x-icon',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  heic: 'image/heic',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  ogg: 'audio/ogg',
  wav: 'audio/wav',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  pdf: 'application/pdf',
  zip: 'application/zip',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
};

/** What pages and programs are made of is never taken as an upload. */
const notTaken = ['css', 'js', 'mjs', 'map', 'manifest', 'webmanifest', 'wasm', 'woff', 'woff2', 'ttf'];

/** How the files begin that browsers show as they are: an upload has to be what it says. */
const beginnings: Record<string, RegExp> = {
  jpg: /^\xff\xd8\xff/,
  jpeg: /^\xff\xd8\xff/,
  png: /^\x89PNG\r\n/,
  gif: /^GIF8[79]a/,
  webp: /^RIFF[^]{4}WEBP/,
  pdf: /^[^]{0,1000}%PDF-/,
};

export interface Media {
  type: string;
  /** Worth compressing. */
  text: boolean;
}

const endingOf = (name: string): string => /\.([a-z0-9]{1,12})$/i.exec(name)?.[1]?.toLowerCase() ?? '';

export function mediaOf(name: string): Media {
  const ending = endingOf(name);
  if (Object.hasOwn(texts, ending)) return { type: `${texts[ending]}; charset=utf-8`, text: true };
  const type = Object.hasOwn(others, ending) ? others[ending]! : 'application/octet-stream';
  return { type, text: ending === 'wasm' || ending === 'ttf' };
}

/** Documents whose scripts would run under the app's address. */
export const runsScripts = (name: string): boolean => ['html', 'htm', 'svg', 'xml'].includes(endingOf(name));

/** The ending under which an upload is kept, by its name or else by its media type; none when it is not taken. */
export function uploadEnding(name: string, type: string): string {
  const media = { ...others, ...texts };
  const byName = endingOf(name);
  const ending = Object.hasOwn(media, byName)
    ? byName
    : Object.keys(media).find((known) => media[known] === type);
  return ending && !notTaken.includes(ending) ? ending : '';
}

/** @param firstBytes about a thousand */
export const beginsRight = (ending: string, firstBytes: Uint8Array): boolean =>
  beginnings[ending]?.test(bytesToCharacters(firstBytes)) ?? true;

/** Why an upload is not taken. */
export const uploadFaults = {
  type: 'Files of this type are not taken.',
  content: 'The file is not what its name says.',
} as const;
