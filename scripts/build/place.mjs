// Which app is built, and where to. `--app=test/example --out=dist/example` names another one than the club.
import path from 'node:path';

const option = (name) =>
  process.argv.find((argument) => argument.startsWith(`--${name}=`))?.slice(name.length + 3);

/** The folder of the app's own modules. */
export const app = option('app') ?? 'src/app';

const folder = option('out') ?? 'dist';
export const out = (...parts) => path.join(folder, ...parts);
