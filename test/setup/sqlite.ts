import { beforeAll } from 'vitest';
import { keepDatabasesInMemory } from './sqlite-engine.ts';

/** Gives the test file a phone's databases. */
export function useSQLite(): void {
  beforeAll(keepDatabasesInMemory);
}
