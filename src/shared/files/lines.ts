import { decodeText, isWide, joinBytes } from './text.ts';

const lineFeed = 10;

/**
 * Cuts the bytes of a text into lines, whatever pieces they come in. A line is decoded when it is whole, so a character
 * may fall into two pieces.
 */
export class LineSplitter {
  #encoding: string | null | undefined;
  #wide: boolean;
  /** The pieces of the line that has not ended yet, and their length. */
  #open: Uint8Array[] = [];
  #length = 0;

  constructor(encoding: string | null | undefined) {
    this.#encoding = encoding;
    this.#wide = isWide(encoding);
  }

  /** The lines that end in these bytes, without their line feeds. */
  *add(bytes: Uint8Array): Generator<string, void> {
    let from = 0;
    for (;;) {
      const end = this.#wide ? this.#wideEnd(bytes, from) : bytes.indexOf(lineFeed, from) + 1;
      this.#keep(end ? bytes.subarray(from, end) : bytes.slice(from));
      if (!end) return;
      from = end;
      yield this.#take(this.#wide ? 2 : 1);
    }
  }

  /** The last line, when the text does not end with a line feed. */
  rest(): string | undefined {
    return this.#length ? this.#take(0) : undefined;
  }

  #keep(piece: Uint8Array): void {
    if (piece.length) this.#open.push(piece);
    this.#length += piece.length;
  }

  #take(ending: number): string {
    const line = joinBytes(this.#open).subarray(0, this.#length - ending);
    this.#open = [];
    this.#length = 0;
    return decodeText(line, this.#encoding);
  }

  /** Where a line of two-byte characters ends; its line feed may have begun in the piece before. */
  #wideEnd(bytes: Uint8Array, from: number): number {
    for (let at = from + ((this.#length + 1) % 2); at < bytes.length; at += 2) {
      const low = at > from ? bytes[at - 1] : this.#open.at(-1)?.at(-1);
      if (bytes[at] === 0 && low === lineFeed) return at + 1;
    }
    return 0;
  }
}
