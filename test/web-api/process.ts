import { randomUUID } from 'node:crypto';
import { mkdir, rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import esbuild from 'esbuild';

/** Builds the library's app process, and gives its file. It lies below the packages, or it would not find them. */
export async function buildLibrary(): Promise<string> {
  const { outputFiles } = await esbuild.build({
    entryPoints: [path.resolve('test/web-api/library-process.ts')],
    write: false,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    logLevel: 'warning',
  });
  const script = path.resolve('node_modules/.cache/library-process.mjs');
  const beside = `${script}.${randomUUID()}`; // another test file may just be starting the process
  await mkdir(path.dirname(script), { recursive: true });
  await writeFile(beside, outputFiles[0]!.contents);
  await rename(beside, script);
  return script;
}

/** The classes that are published, as the host's setting names them. */
export const published = ['Autore', 'Libro', 'Copia', 'Lettore'].map((name) => `Library.${name}`).join();
