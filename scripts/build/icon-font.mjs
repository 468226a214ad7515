// The club's icons as a font, in the forms that its style sheet names. A file's name begins with the icon's code point.
import { createReadStream } from 'node:fs';
import { readdir } from 'node:fs/promises';
import path from 'node:path';
import svg2ttf from 'svg2ttf';
import { SVGIcons2SVGFontStream } from 'svgicons2svgfont';
import ttf2eot from 'ttf2eot';
import ttf2woff from 'ttf2woff';

/** The font's files by their endings. */
export async function iconFont(folder, fontName) {
  const stream = new SVGIcons2SVGFontStream({ fontName, normalize: true, fontHeight: 1024 });
  const parts = [];
  const made = new Promise((resolve, reject) => {
    stream
      .on('data', (part) => parts.push(part))
      .on('end', resolve)
      .on('error', reject);
  });
  for (const file of (await readdir(folder)).toSorted()) {
    const [, code, name] = /^(\w+)-(.+)\.svg$/.exec(file);
    const glyph = createReadStream(path.join(folder, file));
    glyph.metadata = { unicode: [String.fromCharCode(Number.parseInt(code, 16))], name };
    stream.write(glyph);
  }
  stream.end();
  await made;
  const svg = Buffer.concat(parts.map((part) => Buffer.from(part))).toString('utf8');
  const ttf = svg2ttf(svg, { ts: 0 }).buffer;
  return { svg, ttf: Buffer.from(ttf), woff: Buffer.from(ttf2woff(ttf)), eot: Buffer.from(ttf2eot(ttf)) };
}
