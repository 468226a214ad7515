import { elementOf, FakeServer, nodeOf } from './client.ts';

/** The client in a browser's page, for tests that call it there. */
Object.assign(globalThis, { FakeServer, elementOf, nodeOf });

declare global {
  var FakeServer: typeof import('./client.ts').FakeServer;
  var elementOf: typeof import('./client.ts').elementOf;
  var nodeOf: typeof import('./client.ts').nodeOf;
}
