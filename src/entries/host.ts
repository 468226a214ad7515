import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { codeOf, StartFailure } from '../host/failure.ts';
import { startHost } from '../host/host.ts';
import { log } from '../host/log.ts';
import { readSettings } from '../host/settings.ts';
import { failureText } from '../shared/failure-text.ts';
import { outliveReaders } from './outlive-readers.ts';

/** The program that `npm start` runs. The app process and the client's files lie beside it. */

const place = path.dirname(fileURLToPath(import.meta.url));
let endingSince = 0;

outliveReaders();

const starting = start();

async function start(): ReturnType<typeof startHost> {
  return startHost(readSettings(process.env), {
    script: path.join(place, 'app-process.mjs'),
    www: path.join(place, 'www'),
  });
}

async function end(): Promise<void> {
  // Ctrl-C may come twice at once, from the terminal and from npm. Whoever asks again later does not want to wait.
  if (endingSince) {
    if (Date.now() - endingSince > 1000) process.exit(1);
    return;
  }
  endingSince = Date.now();
  const host = await starting.catch(() => undefined);
  await host?.stop();
  process.exit(0);
}

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void end());

try {
  const host = await starting;
  // One fault must not take everybody's sessions with it.
  process.on('uncaughtException', (error) => log('ERROR', 'The host failed', { stack: error.stack }));
  if (process.platform !== 'win32') {
    process.on('SIGUSR2', () => {
      log('INFO', 'The app is being updated');
      void host.update();
    });
  }
  if (!endingSince) {
    console.log(`The app is ready: ${host.address}`);
    console.log(`It also runs in the page, as on a phone: ${host.address}client/offline.html`);
  }
} catch (error) {
  // What the system refuses is for the person who started this to mend; anything else is a fault with its stack.
  const known = error instanceof StartFailure || codeOf(error) !== undefined;
  console.error(known ? failureText(error) : error);
  process.exitCode = 1;
  if (!endingSince) process.exit();
}
