import { inflateSync } from 'node:zlib';

/** The text of a PDF that Chromium has printed, without blanks: its pieces may end within a word. */
export function textOfPdf(file: Buffer): string {
  const objects = new Map<string, string>();
  for (const [, id, body] of file.toString('latin1').matchAll(/(\d+) 0 obj\n([^]*?)\nendobj/g)) {
    const [, stream] = /stream\n([^]*?)\nendstream/.exec(body!) ?? [];
    const isPacked = stream && body!.includes('/FlateDecode');
    objects.set(id!, isPacked ? inflateSync(Buffer.from(stream, 'latin1')).toString('latin1') : body!);
  }
  const fonts = new Map<string, Map<number, string>>();
  for (const [id, body] of objects) {
    const [, map] = /\/ToUnicode (\d+) 0 R/.exec(body) ?? [];
    if (map) fonts.set(id, charactersOf(objects.get(map)!));
  }
  let text = '';
  let font: Map<number, string> | undefined;
  for (const content of objects.values()) {
    if (!/\bBT\b/.test(content)) continue;
    for (const [, name, codes] of content.matchAll(/\/F(\d+) [\d.]+ Tf|<([\dA-F]+)>/g)) {
      if (name) font = fonts.get(name);
      for (const code of codes?.match(/.{4}/g) ?? []) text += font?.get(parseInt(code, 16)) ?? '';
    }
  }
  return text.normalize('NFKC').replace(/\s/g, ''); // fonts join some letters
}

/** The characters that a font's codes stand for: "<code> <character>", or "<first> <last> <first character>". */
function charactersOf(map: string): Map<number, string> {
  const characters = new Map<number, string>();
  for (const [line] of map.matchAll(/^(<[\dA-F]{4}> ?){2,3}$/gm)) {
    const numbers = line.match(/[\dA-F]{4}/g)!.map((digits) => parseInt(digits, 16));
    const [first, last, start] = numbers.length === 3 ? numbers : [numbers[0], numbers[0], numbers[1]];
    for (let code = first!; code <= last!; code++) {
      characters.set(code, String.fromCharCode(start! + code - first!));
    }
  }
  return characters;
}
