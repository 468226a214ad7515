import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { Server, type Socket } from 'socket.io';
import { afterAll, expect, test, vi } from 'vitest';
import { serveLauncher } from '../../scripts/serve-launcher.mjs';
import { launchChromium } from '../setup/chromium.ts';
import { describeOnPhone } from './launcher.ts';

describeOnPhone('the launcher as a preview', () => {
  const release: (() => unknown)[] = [];
  afterAll(async () => {
    for (const end of release.toReversed()) await end();
  });

  test('introduces itself to the design environment, and runs the app that this names', async () => {
    const started = `<h1>Preview</h1><script>parent.postMessage({ viewmsg: 'appStarted', params: {} }, '*')</script>`;
    const ide = http.createServer((_, response) =>
      response.setHeader('content-type', 'text/html').end(started),
    );
    const sockets = new Server(ide, { cors: { origin: '*' } });
    let socket: Socket | undefined;
    const greetings: unknown[] = [];
    sockets.on('connection', (opened) => {
      socket = opened;
      opened.on('deviceMessage', (message) => void greetings.push(message));
    });
    await new Promise<void>((done) => ide.listen(0, done));
    release.push(() => sockets.close());
    const config = 'Shell.config.developerMode = true;';
    const { origin, server } = await serveLauncher(0, async (address) =>
      address === '/js/config.js' ? config : undefined,
    );
    release.push(() => server.close());
    const browser = await launchChromium();
    release.push(() => browser.close());
    const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
    await page.goto(origin);

    const address = `http://localhost:${(ide.address() as AddressInfo).port}`;
    await page.locator('#btn-connect').click();
    await page.locator('#connect-server').fill(address);
    await page.locator('#connect-username').fill('anna');
    expect(await page.locator('#connect-devicename').inputValue()).toBe('Browser');
    await page.locator('#btn-connect').click();
    await page.getByText("In attesa dell'anteprima...").waitFor();
    await vi.waitUntil(() => greetings.length);
    const data = {
      userName: 'anna',
      deviceName: 'Browser',
      deviceType: 'smartphone',
      deviceUuid: expect.any(String),
    };
    expect(greetings).toEqual([{ type: 'handShake', data }]);

    socket!.emit('startApp', '/app?mode=online');
    await page.frameLocator('#ideapp').getByText('Preview').waitFor();
    socket!.emit('stopApp');
    await page.locator('#ideapp').waitFor({ state: 'detached' });
    socket!.emit('veltError', { msg: 'The session is over' });
    await page.getByText('The session is over').waitFor();
    expect(await page.evaluate(() => localStorage.getItem('app-list'))).toBe('[]');
  });
});
