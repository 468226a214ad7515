import { utf8 } from '../../shared/bytes.ts';
import type { NdefRecord } from '../../web/phone/services.ts';

/** Texts as tags keep them: a byte with the length of the language's name and the encoding, that name, the text. */

const lengthBits = 0x3f;
const utf16Bit = 0x80;

export function textOf({ payload }: NdefRecord): string {
  const [status = 0] = payload;
  const bytes = Uint8Array.from(payload.slice(1 + (status & lengthBits)));
  const isLittleEndian = bytes[0] === 0xff && bytes[1] === 0xfe;
  const encoding = status & utf16Bit ? (isLittleEndian ? 'utf-16le' : 'utf-16be') : 'utf-8';
  return new TextDecoder(encoding).decode(bytes);
}

export function textRecord(text: string, language = 'en'): NdefRecord {
  const payload = [language.length, ...utf8(language + text)];
  return { tnf: 1, type: [...utf8('T')], id: [], payload };
}
