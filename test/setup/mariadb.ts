import type { TestProject } from 'vitest/node';
import { hasClient } from './clients.ts';
import { startMariaDB } from './mariadb-server.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** Empty where no server or no client is installed. */
    mysqlUrl: string;
  }
}

/** One MariaDB for the run. */
export default async function setup(project: TestProject): Promise<(() => Promise<void>) | undefined> {
  const server = hasClient('mysql2') ? await startMariaDB() : undefined;
  project.provide('mysqlUrl', server?.url ?? '');
  if (server) return () => server.stop();
  const missing = 'MariaDB or the package mysql2 is not installed';
  const mustRun = process.env['CI'] === 'true';
  console.warn(`${missing}: the tests of MySQL ${mustRun ? 'cannot run' : 'are skipped'}.`);
  if (mustRun) throw new Error(missing);
  return undefined;
}
