import path from 'node:path';
import esbuild from 'esbuild';

/** Builds the library's app process, and gives its file. It lies below the packages, or it would not find them. */
export async function buildLibrary(): Promise<string> {
  const outfile = path.resolve('node_modules/.cache/library-process.mjs');
  await esbuild.build({
    entryPoints: [path.resolve('test/web-api/library-process.ts')],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    logLevel: 'warning',
  });
  return outfile;
}

/** The classes that are published, as the host's setting names them. */
export const published = ['Autore', 'Libro', 'Copia', 'Lettore'].map((name) => `Library.${name}`).join();
