import { readFile } from 'node:fs/promises';
import esbuild from 'esbuild';

const { code } = await esbuild.transform(await readFile('src/client/ion/theme/shades.ts'), { loader: 'ts' });
const { stock } = await import(`data:text/javascript,${encodeURIComponent(code)}`);

/** The custom property of each colour that a theme can replace, by the text in which pages write the colour. */
const properties = new Map(
  Object.entries(stock).flatMap(([name, { texts }]) =>
    texts.map((text, shade) => [text, `--ion-${name}${shade ? `-${shade}` : ''}`]),
  ),
);

const colors = /#(?:[\da-f]{3}){1,2}\b|rgb\([^)]*%\)|rebeccapurple/gi;

/** Some are halves that were cut off behind ten decimals, and go up. */
const fromPercent = (percent) => Math.round(percent * 2.55 + 1e-6);

function channelsOf(color) {
  if (color.startsWith('rgb')) return color.match(/[\d.]+/g).map(fromPercent);
  const digits = (color.startsWith('#') ? color : stock.vibrant.hex).slice(1);
  const pairs = (digits.length === 3 ? digits.replace(/./g, '$&$&') : digits).match(/../g);
  return pairs.map((pair) => Number.parseInt(pair, 16));
}

/**
 * A look of the mobile controls, with its colours named once, in its first rule: an app's own then take their place
 * without a look at each of its thousands of rules.
 */
export async function kitSheet(look, minify) {
  const kit = await readFile(`src/assets/mobile-kit/${look}.css`, 'utf8');
  const rules = kit.replace(colors, (color) => {
    const property = properties.get(`rgb(${channelsOf(color).join(', ')})`);
    return property ? `var(${property})` : color;
  });
  const names = [...properties].map(([text, property]) => `${property}: ${text};`).join('');
  // The first rule stays as it is: the page looks for the very texts.
  return `:root{${names}}\n${(await esbuild.transform(rules, { loader: 'css', minify })).code}`;
}
