import fs from 'node:fs/promises';
import path from 'node:path';
import { log } from '../core/process/log.ts';
import { state } from '../core/process/state.ts';
import { NodeDriver } from '../fs/node/node-driver.ts';

let count = 0;

/**
 * Keeps what can't be sent as a file that people can read, and says where, and why. Mails hold passwords, so nobody else on the
 * machine may read it.
 */
export async function keep(what: string, why: string, ending: string, text: string): Promise<string> {
  const time = new Date().toISOString().replaceAll(':', '-');
  const name = `outbox/${time}-${++count}-${what}${ending}`;
  const files: unknown = state.fs;
  const file = files instanceof NodeDriver && files.checkPath(true, { path: name, type: 'private' });
  if (!file) throw new Error(`A ${what} needs a folder to be kept in: ${why}`);
  await fs.mkdir(path.dirname(file), { recursive: true, mode: 0o700 });
  await fs.writeFile(file, text, { mode: 0o600, flag: 'wx' });
  log('INFO', `A ${what} was kept, not sent: ${why}`, 'Outbox', { file });
  return file;
}
