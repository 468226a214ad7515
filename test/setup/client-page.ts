import { Client } from '../../src/client/runtime/namespace.ts';
import { elementOf, FakeServer, nodeOf } from './client.ts';

/** The client in a browser's page, for tests that call it there. `screenServer` is the server that was started last. */
class PageServer extends FakeServer {
  constructor() {
    super();
    globalThis.screenServer = this;
  }
}
Object.assign(globalThis, { Client, FakeServer: PageServer, elementOf, nodeOf });

declare global {
  var Client: typeof import('../../src/client/runtime/namespace.ts').Client;
  var screenServer: import('./client.ts').FakeServer;
  var FakeServer: typeof import('./client.ts').FakeServer;
  var elementOf: typeof import('./client.ts').elementOf;
  var nodeOf: typeof import('./client.ts').nodeOf;
}
