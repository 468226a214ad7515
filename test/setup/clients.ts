import { createRequire } from 'node:module';
import { describe } from 'vitest';

/** Whether the client of a database is there; none of them is installed with the project. */
export function hasClient(name: string): boolean {
  try {
    createRequire(import.meta.url).resolve(name);
    return true;
  } catch {
    return false;
  }
}

/** For tests that need such a client. Without it they are skipped, but never where a green run has to mean something. */
export function describeWith(client: string): typeof describe | typeof describe.skip {
  if (hasClient(client) || process.env['CI'] === 'true') return describe;
  console.warn(`The package ${client} is not installed: its tests are skipped.`);
  return describe.skip;
}
