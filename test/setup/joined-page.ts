import type { Page } from 'playwright-core';
import { handleMessage } from '../../src/server/core/process/start.ts';
import type { ToApp } from '../../src/shared/wire/parent-message.ts';
import type { UiEvent } from '../../src/shared/wire/ui-event.ts';
import type {} from './client-page.ts';
import type { FakeClient } from './session.ts';

/** A browser's page whose events go to a session of this process. Tests bring what the session says to the page's `screenServer`. */

export const joinPage = (page: Page, clientOf: () => FakeClient): Promise<unknown> =>
  page.exposeFunction('toServer', (content: UiEvent[]) => {
    const { sid, cid } = clientOf();
    handleMessage({ type: 'appmsg', sid, cid, content } as ToApp);
  });

/** Starts the page's side anew, as a browser does that loads the page again. */
export const startJoined = (page: Page, cid: string): Promise<void> =>
  page.evaluate((id) => {
    const { startIon: startFamily, toServer } = globalThis as unknown as {
      startIon?: () => void;
      toServer: (events: unknown) => void;
    };
    if (startFamily) startFamily();
    else new FakeServer();
    Client.id = id;
    Client.proxy = { send: (_, events) => toServer(events) };
  }, cid);
