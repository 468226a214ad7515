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
  const tint = await styleSheet('src/client/ion/theme/tint.css', minify);
  const rules = [
    await styleSheet('src/client/ion/family.css', minify, look),
    ...Object.keys(stock).map((name) => (name === 'primary' ? '' : tint.replaceAll('primary', name))),
  ];
  return `:root{${namedColors()}}\n${rules.join('\n')}`;
}
