import { spawn } from 'node:child_process';
import { chmod, mkdtemp, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

interface Login {
  email: string;
  password: string;
}

/** The logins that a host prints when it has filled an empty database. */
const loginsIn = (said: string): Login[] =>
  [...said.matchAll(/^ {2}(\S+@\S+) {2}(\S+)$/gm)].map(([, email, password]) => ({
    email: email!,
    password: password!,
  }));

/** Does something with the built host, which runs no longer than that, in a data folder of its own. */
export async function withHost<T>(
  environment: Record<string, string>,
  work: (address: string, logins: Login[]) => Promise<T>,
): Promise<T> {
  const program = path.join(path.dirname(fileURLToPath(import.meta.url)), 'host.mjs');
  const data = await mkdtemp(path.join(os.tmpdir(), 'club-bench-host-'));
  await chmod(data, 0o755); // as root, the database server runs under another user
  const host = spawn(process.execPath, [program], {
    env: { ...process.env, PORT: '0', DATA_DIR: data, ...environment },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const ended = new Promise((done) => host.on('exit', done));
  try {
    let said = '';
    const address = await new Promise<string>((ready, fail) => {
      host.stdout.on('data', (text: Buffer) => {
        said += String(text);
        const found = /ready: (\S+)/.exec(said)?.[1];
        if (found) ready(found);
      });
      void ended.then(() => fail(new Error(`The host has ended: ${said}`)));
    });
    return await work(address, loginsIn(said));
  } finally {
    host.kill('SIGINT');
    await ended;
    await rm(data, { recursive: true, force: true });
  }
}
