import { afterAll, beforeAll, expect, vi } from 'vitest';
import type { Session } from '../../src/server/core/session/session.ts';
import type { Sync } from '../../src/server/sync/sync.ts';
import { useDatabase } from '../setup/database.ts';
import { useSQLite } from '../setup/sqlite.ts';
import { outcome } from '../setup/waiting.ts';
import { newPhone, startCloud, type Phone } from './parts.ts';

export interface World {
  cloud: Session;
  /** Another session there. */
  office: Session;
  /** A phone with an empty database. */
  phone(name: string, settings?: Partial<Sync>): Promise<Phone>;
}

/** Gives the test file a cloud, and phones. */
export function useWorld(): World {
  const database = useDatabase();
  useSQLite();
  const world = {} as World;
  const started: Phone[] = [];
  beforeAll(async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {}); // a refused change names the whole session there
    Object.assign(world, await startCloud(database.url));
  });
  world.phone = async (name, settings) => {
    const phone = await newPhone(name, settings);
    started.push(phone);
    return phone;
  };
  afterAll(() => {
    for (const phone of started) phone.stop();
  });
  return world;
}

/** Waits until nothing of the phone is left to send, and all changes of the cloud have come. */
export async function inStep(...phones: Phone[]): Promise<void> {
  for (const { sync } of phones) {
    await expect.poll(() => sync.DO.isSynchronized).toBe(true);
    await expect.poll(() => outcome(sync.DO.storedMessageCount())).toBe(0);
  }
}
