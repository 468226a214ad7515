// The worker that keeps a page's databases: a module script, and beside it the engine that it loads.
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import esbuild from 'esbuild';

/** The worker's files by their names. They have to be served from the same folder. */
export async function sqliteWorker({ minify = true } = {}) {
  const { outputFiles } = await esbuild.build({
    entryPoints: ['src/server/database/drivers/sqlite/worker.ts'],
    bundle: true,
    write: false,
    format: 'esm',
    target: ['es2022', 'safari15.4', 'chrome104'],
    minify,
    legalComments: 'none',
    logLevel: 'warning',
  });
  const engine = fileURLToPath(import.meta.resolve('@sqlite.org/sqlite-wasm/sqlite3.wasm'));
  return { 'sqlite-worker.js': outputFiles[0].text, 'sqlite3.wasm': await readFile(engine) };
}
