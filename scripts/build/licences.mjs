// The texts under which packages may be handed on: minifying drops them from the scripts.
import { readdir, readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import path from 'node:path';

const mit = `Permission is hereby granted, free of charge, to any person obtaining a copy of this software and associated documentation files (the "Software"), to deal in the Software without restriction, including without limitation the rights to use, copy, modify, merge, publish, distribute, sublicense, and/or sell copies of the Software, and to permit persons to whom the Software is furnished to do so, subject to the following conditions:

The above copyright notice and this permission notice shall be included in all copies or substantial portions of the Software.

THE SOFTWARE IS PROVIDED "AS IS", WITHOUT WARRANTY OF ANY KIND, EXPRESS OR IMPLIED, INCLUDING BUT NOT LIMITED TO THE WARRANTIES OF MERCHANTABILITY, FITNESS FOR A PARTICULAR PURPOSE AND NONINFRINGEMENT. IN NO EVENT SHALL THE AUTHORS OR COPYRIGHT HOLDERS BE LIABLE FOR ANY CLAIM, DAMAGES OR OTHER LIABILITY, WHETHER IN AN ACTION OF CONTRACT, TORT OR OTHERWISE, ARISING FROM, OUT OF OR IN CONNECTION WITH THE SOFTWARE OR THE USE OR OTHER DEALINGS IN THE SOFTWARE.`;

/** The text that comes with a package; some only name their licence. */
async function licenceOf(folder) {
  const { name, version, license, author } = JSON.parse(await readFile(`${folder}/package.json`, 'utf8'));
  const file = (await readdir(folder)).find((one) => /^licen[cs]e/i.test(one));
  if (!file && license !== 'MIT') throw new Error(`${name} brings no text of its licence, ${license}`);
  const owner = author?.name ?? author ?? `the authors of ${name}`;
  const text = file ? await readFile(`${folder}/${file}`, 'utf8') : `Copyright (c) ${owner}\n\n${mit}`;
  return `${name} ${version}\n\n${text.trim()}\n`;
}

/** Packages whose one file holds what they need as well; but for the date library, which is a script of its own. */
const withNeeds = new Set(['chart.js']);

function needsOf(folder) {
  const require = createRequire(path.resolve(folder, 'package.json'));
  const names = Object.keys(require('./package.json').dependencies ?? {}).filter((name) => name !== 'moment');
  const folders = names.map((name) => path.dirname(require.resolve(`${name}/package.json`)));
  return folders.flatMap((one) => [one, ...needsOf(one)]);
}

const folderOf = (file) => /^.*node_modules\/(?:@[^/]+\/)?[^/]+/.exec(file)?.[0];

/** The licences of the packages to which these files belong, as one text. */
export async function licencesOf(files) {
  const folders = files.map(folderOf).filter(Boolean);
  const all = folders.flatMap((one) => [one, ...(withNeeds.has(path.basename(one)) ? needsOf(one) : [])]);
  const texts = [...new Set(all)].map(licenceOf);
  return (await Promise.all(texts)).join(`\n${'-'.repeat(80)}\n\n`);
}
