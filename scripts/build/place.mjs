// Which app is built, and where to. `--app=test/example` builds another one than that in src/app, into dist/example.
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import esbuild from 'esbuild';

const main = 'src/app';
const other = process.argv.find((argument) => argument.startsWith('--app='))?.slice('--app='.length);

/** The folder of the app's own modules. */
export const app = other ?? main;

/** A file that the build makes, by its place among them. */
export const out = (...parts) => path.join('dist', app === main ? '' : path.basename(app), ...parts);

/** The launcher with the app in it. The host project takes the one of the main app to phones. */
export const launcher = app === main ? 'phone/www' : out('launcher');

/** What the person who builds an app can mend: the text says how, without a stack. */
export class BuildFault extends Error {}

export const readText = (file) =>
  readFile(file, 'utf8').catch((error) => {
    if (error.code !== 'ENOENT') throw error;
    throw new BuildFault(`${path.relative('.', file)} is missing. test/example shows the files of an app.`);
  });

/** The text of one of the app's modules, by its name without the ending. */
export const readModule = (name) => readText(`${app}/${name}.ts`);

/** What browsers and launchers call the app. */
export async function readSettings() {
  const { settings } = await loadModule('settings');
  const { name, language, onPhones, logo } = settings ?? {};
  const needed = { name, language, 'onPhones.name': onPhones?.name, 'onPhones.title': onPhones?.title, logo };
  const missing = Object.keys(needed).filter((key) => !needed[key]);
  if (!missing.length) return settings;
  throw new BuildFault(`The settings in ${app}/settings.ts lack ${missing.join(', ')}.`);
}

/** What a module of the app exports that imports nothing but types. */
export async function loadModule(name) {
  const { code } = await esbuild.transform(await readModule(name), { loader: 'ts' });
  return import(`data:text/javascript,${encodeURIComponent(code)}`);
}
