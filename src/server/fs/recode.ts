import { utf8 } from '../../shared/bytes.ts';
import { settled, type Waiting } from '../../shared/coroutine.ts';
import type { ByteBuffer } from '../../shared/files/contract.ts';
import { asBytes, decodeText, joinBytes } from '../../shared/files/text.ts';
import { pieceSize, replaceContent, withOpen } from '../../shared/files/transfer.ts';
import { App } from '../core/namespace.ts';
import type { File } from './file.ts';

export type CryptOutput = 'buffer' | 'base64';

/** The cryptography of the process, as far as files need it; it stands above this folder and is found by its name. */
type Crypt = Record<
  'encrypt' | 'decrypt',
  (
    app: undefined,
    data: Uint8Array | string,
    key: string,
    options: { output: CryptOutput },
  ) => Waiting<ByteBuffer | string>
>;

/** Encrypts or decrypts a file in place. The file itself changes only when all has gone well. */
export function* recode(
  direction: 'encrypt' | 'decrypt',
  file: File,
  key: string,
  output?: CryptOutput,
): Waiting<void> {
  if (!key) throw new Error('Missing key');
  const crypt = App['Crypt'] as Crypt | undefined;
  if (!crypt) throw new Error('This process has no cryptography');
  const { storage } = file.fs;
  const content = yield* settled(withOpen(storage, file, readWhole));
  const data = direction === 'decrypt' && output !== 'buffer' ? decodeText(content) : content;
  // A text on the way would spoil pictures and PDFs.
  const form = output ?? (direction === 'decrypt' ? 'buffer' : 'base64');
  const result = yield* crypt[direction](undefined, data, key, { output: form });
  const bytes = typeof result === 'string' ? utf8(result) : asBytes(result);
  yield* settled(replaceContent(storage, file, cut(bytes)));
}

async function readWhole(pieces: AsyncIterable<Uint8Array>): Promise<Uint8Array> {
  const read: Uint8Array[] = [];
  for await (const piece of pieces) read.push(piece);
  return joinBytes(read);
}

/** Copies: a view would take the whole buffer with it on each message to a phone. */
function* cut(bytes: Uint8Array): Generator<Uint8Array, void> {
  for (let at = 0; at < bytes.length; at += pieceSize) yield bytes.slice(at, at + pieceSize);
}
