import { spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import net from 'node:net';
import path from 'node:path';

/** Programs of the machine that tests work with. */

const places = [...(process.env['PATH'] ?? '').split(path.delimiter), '/usr/sbin'];

export function findProgram(name: string): string | undefined {
  return places
    .map((place) => path.join(place, name))
    .find((file) => {
      try {
        accessSync(file, constants.X_OK);
        return true;
      } catch {
        return false;
      }
    });
}

const answers = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = net.connect(port, '127.0.0.1');
    socket.on('connect', () => resolve(true)).on('error', () => resolve(false));
    socket.on('connect', () => socket.destroy());
  });

/** Starts a server and waits until it answers; gives what ends it. */
export async function startServer(
  program: string,
  args: string[],
  port: number,
): Promise<() => Promise<void>> {
  const server = spawn(findProgram(program) ?? program, args, { stdio: ['ignore', 'ignore', 'pipe'] });
  let complaints = '';
  server.stderr.on('data', (text) => (complaints += text));
  const ended = new Promise<void>((done) => server.on('close', () => done()).on('error', () => done()));
  while (!(await answers(port))) {
    if (server.exitCode !== null || !server.pid) throw new Error(`${program} did not start: ${complaints}`);
    await new Promise((done) => setTimeout(done, 20));
  }
  return () => {
    server.kill();
    return ended;
  };
}
