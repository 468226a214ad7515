import { createReadStream } from 'node:fs';
import { createRequire } from 'node:module';
import { Readable } from 'node:stream';
import type { CsvParser, CsvPlace } from '../csv.ts';

/** The CSV parser of a server process, and the files that it reads. */
export const csvPlace: CsvPlace = {
  require: () => createRequire(import.meta.url)('papaparse') as CsvParser,
  openText(file) {
    const place = file.fs.fullPathOf?.(file);
    if (!place) return undefined;
    // Without an encoding the pieces would be bytes, and letters on their edges broken.
    const encoding = (file.encoding ?? 'utf8') as BufferEncoding;
    return Readable.from(withoutMark(createReadStream(place, { encoding })));
  },
};

/** The mark that other programs put before UTF-8 texts would become a part of the first column's name. */
async function* withoutMark(pieces: AsyncIterable<string>): AsyncGenerator<string> {
  let isFirst = true;
  for await (const piece of pieces) {
    yield isFirst ? piece.replace(/^\uFEFF/, '') : piece;
    isFirst = false;
  }
}
