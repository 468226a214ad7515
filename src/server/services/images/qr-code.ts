import fs from 'node:fs/promises';
import { createRequire } from 'node:module';
import { replaceFile } from '../../fs/node/replace-file.ts';

/** The generator's own settings; `type` chooses the format of a file, which is PNG without it. */
export interface QrCodeOptions {
  type?: 'png' | 'svg';
  [name: string]: unknown;
}

interface Generator {
  create(text: string, options: object): object;
  toString(text: string, options: object, done: (error: Error | null, svg: string) => void): void;
  toBuffer(text: string, options: object): Promise<Buffer>;
}

const generator = (): Generator => createRequire(import.meta.url)('qrcode') as Generator;

/** The code as an SVG text, at once. */
export function qrCodeText(text: string, options: QrCodeOptions): string {
  let code: string | undefined;
  generator().toString(text, { ...options, type: 'svg' }, (error, svg) => {
    if (error) throw error;
    code = svg;
  });
  return code!;
}

export async function writeQrCode(text: string, place: string, options: QrCodeOptions): Promise<void> {
  const content =
    options.type === 'svg' ? qrCodeText(text, options) : await generator().toBuffer(text, options);
  await replaceFile(place, (beside) => fs.writeFile(beside, content));
}
