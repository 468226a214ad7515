import { createRequire } from 'node:module';

/** Whether the client of a database is there; none of them is installed with the project. */
export function hasClient(name: string): boolean {
  try {
    createRequire(import.meta.url).resolve(name);
    return true;
  } catch {
    return false;
  }
}
