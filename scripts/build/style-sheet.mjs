import { readdir } from 'node:fs/promises';
import path from 'node:path';
import esbuild from 'esbuild';

/** A folder with a sheet of this name holds a family of widgets: all sheets below it are one. */
const family = 'family.css';

/** The files below a folder that become a style sheet each: those of a widget in a family are in the family's. */
export async function sheetsBelow(folder) {
  const files = await sheetsIn(folder);
  const families = files.filter((file) => path.basename(file) === family).map((file) => path.dirname(file));
  const isInFamily = (file) => families.some((one) => file.startsWith(one + path.sep));
  return files.filter((file) => path.basename(file) === family || !isInFamily(file));
}

const sheetsIn = async (folder) =>
  (await readdir(folder, { recursive: true })).filter((file) => file.endsWith('.css')).toSorted();

/**
 * A style sheet with those that it imports from packages. Their small pictures come along; fonts lie where it looks for them. Behind a
 * family's sheet come those that lie beside its widgets, in the order of their paths: "button.css", then "button.md.css" where
 * the look is "md".
 */
export async function styleSheet(file, minify, look = '') {
  const folder = path.dirname(file);
  const beside = path.basename(file) === family ? await sheetsIn(folder) : [];
  const isWanted = (one) => ['', look].includes(/\.(\w+)\.css$/.exec(one)?.[1] ?? '');
  const files = new Set([path.basename(file), ...beside.filter(isWanted)]);
  const { outputFiles } = await esbuild.build({
    stdin: {
      contents: [...files].map((one) => `@import './${one.split(path.sep).join('/')}';`).join('\n'),
      resolveDir: folder,
      loader: 'css',
    },
    bundle: true,
    write: false,
    minify,
    loader: { '.png': 'dataurl' },
    external: ['fonts/*', '../fonts/*', './material-icons.*'],
    logLevel: 'warning',
  });
  return outputFiles[0].text;
}
