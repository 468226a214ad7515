import './client-page.ts';
import { install as installEditor } from '../../src/client/editor/install.ts';
import { replacePopups } from '../../src/client/ion/popups/frame.ts';
import { install } from '../../src/client/md/install.ts';

Object.assign(globalThis, { screenServer: new FakeServer() }); // the family takes over the popups of a frame that is there
replacePopups(Client.mainFrame); // the mobile family came before
install();
Object.assign(globalThis, { installEditor });

declare global {
  /** Brings the view editor into the page, for good. */
  function installEditor(): void;
}
