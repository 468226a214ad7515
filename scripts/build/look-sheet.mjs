import { readFile } from 'node:fs/promises';
import esbuild from 'esbuild';
import { styleSheet } from './style-sheet.mjs';

const { code } = await esbuild.transform(await readFile('src/client/ion/theme/shades.ts'), { loader: 'ts' });
const { softened, stock } = await import(`data:text/javascript,${encodeURIComponent(code)}`);

/** The custom property of each colour that a theme can replace, by the text in which pages write the colour. */
const properties = new Map(
  Object.entries(stock).flatMap(([name, { texts }]) =>
    texts.map((text, shade) => [text, `--ion-${name}${shade ? `-${shade}` : ''}`]),
  ),
);

/**
 * The style of the mobile family in one look. Its first rule names the colours, once: an app's own take their place there
 * without a look at each of the others.
 */
export async function lookSheet(look, minify) {
  const names = [...properties].map(([text, property]) => `${property}: ${text};`).join('');
  const soft = Object.entries(stock).map(([name, { hex }]) => `--ion-${name}-soft: ${softened(hex)};`);
  const tint = await styleSheet('src/client/ion/theme/tint.css', minify);
  const rules = [
    await styleSheet('src/client/ion/family.css', minify, look),
    ...Object.keys(stock).map((name) => (name === 'primary' ? '' : tint.replaceAll('primary', name))),
  ];
  // The first rule stays as it is: the page looks for the very texts.
  return `:root{${names}${soft.join('')}}\n${rules.join('\n')}`;
}
