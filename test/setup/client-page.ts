import { Client } from '../../src/client/runtime/namespace.ts';
import { elementOf, FakeServer, nodeOf } from './client.ts';

/** The client in a browser's page, for tests that call it there. `screenServer` is the server that was started last. */
class PageServer extends FakeServer {
  constructor() {
    super();
    globalThis.screenServer = this;
  }
}

/** Goes on after the timers that are due by then, and after what the page tells with its next frame: scrolls and sizes. */
async function passTime(ms = 0): Promise<void> {
  await new Promise((done) => setTimeout(done, ms));
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
}

/** For what takes as long as the machine needs. */
async function untilTrue(condition: () => unknown): Promise<void> {
  while (!condition()) await passTime();
}

Object.assign(globalThis, { Client, FakeServer: PageServer, elementOf, nodeOf, passTime, untilTrue });

declare global {
  var Client: typeof import('../../src/client/runtime/namespace.ts').Client;
  var screenServer: import('./client.ts').FakeServer;
  var FakeServer: typeof import('./client.ts').FakeServer;
  var elementOf: typeof import('./client.ts').elementOf;
  var nodeOf: typeof import('./client.ts').nodeOf;
  function passTime(ms?: number): Promise<void>;
  function untilTrue(condition: () => unknown): Promise<void>;
}
