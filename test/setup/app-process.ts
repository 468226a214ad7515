import path from 'node:path';
import { build } from 'esbuild';

/** Builds the app process as it is shipped, with a small app in place of the club's. Beside it lies the id of its process. */
export async function buildAppProcess(folder: string, app: string): Promise<string> {
  const script = path.join(folder, 'app.mjs');
  await build({
    entryPoints: ['src/entries/app-process.ts'],
    outfile: script,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    logLevel: 'warning',
    banner: {
      js: `import { writeFileSync } from 'node:fs'; writeFileSync('${folder}/pid', String(process.pid));`,
    },
    plugins: [
      {
        name: 'small-app',
        setup(builder) {
          const place = path.resolve(app);
          builder.onResolve({ filter: /\/app\/(cloud\/)?register\.ts$/ }, () => ({ path: place }));
        },
      },
    ],
  });
  return script;
}
