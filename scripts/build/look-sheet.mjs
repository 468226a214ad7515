import { readFile } from 'node:fs/promises';
import esbuild from 'esbuild';
import { styleSheet } from './style-sheet.mjs';

const { code } = await esbuild.transform(await readFile('src/client/ion/theme/shades.ts'), { loader: 'ts' });
const { namedColors, stock } = await import(`data:text/javascript,${encodeURIComponent(code)}`);

/**
 * The style of the mobile family in one look. Its first rule names the colours, once: an app's own take their place there
 * without a look at each of the others.
 */
export async function lookSheet(look, minify) {
  const widgets = await styleSheet('src/client/ion/family.css', minify, look);
  const primary = await styleSheet('src/client/ion/theme/tint.css', minify); // stands among the widgets' already
  const others = Object.keys(stock).filter((name) => name !== 'primary');
  const tints = others.map((name) => primary.replaceAll('primary', name));
  return `:root{${namedColors()}}\n${[widgets, ...tints].join('\n')}`;
}
