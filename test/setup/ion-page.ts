import './client-page.ts';
import { handleBack } from '../../src/client/ion/back/back-handlers.ts';
import { IonHelper } from '../../src/client/ion/helper.ts';
import { install } from '../../src/client/ion/install.ts';
import { setPlatform, type Platform } from '../../src/client/ion/platform.ts';

/** Starts a client with the mobile family in a browser's page. */
function startIon(platform: Platform = 'md'): InstanceType<typeof FakeServer> {
  const server = new FakeServer();
  setPlatform(platform);
  install();
  server.events();
  return server;
}
Object.assign(globalThis, { startIon, handleBack, IonHelper });

declare global {
  var IonHelper: typeof import('../../src/client/ion/helper.ts').IonHelper;
  var handleBack: typeof import('../../src/client/ion/back/back-handlers.ts').handleBack;
  function startIon(platform?: Platform): InstanceType<typeof FakeServer>;
}
