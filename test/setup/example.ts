import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';

const timeOf = (file: string): number => (existsSync(file) ? statSync(file).mtimeMs : 0);

/** Builds the small app of the tests once `npm run build` has built everything else, and when the app itself has changed. */
export default function setup(): void {
  const files = readdirSync('test/example', { recursive: true }).map(
    (file) => `test/example/${String(file)}`,
  );
  const newest = Math.max(...['dist/www/client.html', ...files].map(timeOf));
  if (timeOf('dist/example/www/client.html') > newest) return;
  execFileSync(process.execPath, ['scripts/build.mjs', '--app=test/example'], { stdio: 'inherit' });
}
