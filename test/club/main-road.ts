import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, vi, type Mock } from 'vitest';
import { enter, press, read, type EnginePage } from '../setup/engine-page.ts';
import type { ClubHost } from './host.ts';

/** What people do with the club's app every day, for browsers in which nothing else is tried. */
export async function takeMainRoad(page: EnginePage, { address, staff }: ClubHost): Promise<void> {
  await page.goto(address);
  await press(page, 'Login');
  await enter(page, 'E-mail', staff.email);
  await enter(page, 'Password', staff.password);
  await press(page, 'Accedi');
  await press(page, 'ACCETTO');

  await read(page, 'Bacheca');
  const moving = await page.evaluate(
    () => document.getAnimations().map((one) => (one as CSSAnimation).animationName),
    null,
  );
  expect(moving).not.toContain('app-splash'); // the sign that the app is still to come

  await press(page, 'Valdessa');
  await press(page, 'Bocchetta di Lerona');
  for (const text of ['Dettaglio evento', '1680', 'Partecipanti (3)']) await read(page, text);

  await seesWholeTitle(page);

  const photos = await openTarget();
  await press(page, 'Modifica');
  await enter(page, 'Km', '5 km');
  await enter(page, 'Link foto', photos.address);
  await press(page, 'Salva');
  await read(page, '415'); // 41 before

  await press(page, 'Parteciperò');
  await press(page, 'Partecipa');
  await read(page, '8 posti disponibili'); // 9 before

  await press(page, 'Bocchetta di Lerona');
  await press(page, 'Foto');
  await vi.waitFor(() => expect(photos.visit).toHaveBeenCalled()); // with this one press

  await page.reload();
  await read(page, 'Partecipanti (4)');
  await press(page, 'Modifica');
  await read(page, 'Posti disponibili');
}

/** Titles are cut where their letters are wider than what the browser has measured at first. */
async function seesWholeTitle(page: EnginePage): Promise<void> {
  const missing = await page.evaluate(() => {
    const title = [...document.querySelectorAll('.toolbar-title')].findLast((one) => one.checkVisibility())!;
    const pen = document.createElement('canvas').getContext('2d')!;
    pen.font = getComputedStyle(title).font;
    return pen.measureText(title.textContent).width - title.clientWidth;
  }, null);
  expect(missing).toBeLessThan(1);
}

interface Target {
  address: string;
  visit: Mock;
}

/** A page of somebody else, which notices when it is looked at. */
async function openTarget(): Promise<Target> {
  const visit = vi.fn((_: IncomingMessage, answer: ServerResponse) => void answer.end('Foto'));
  const server = createServer(visit).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, visit };
}
