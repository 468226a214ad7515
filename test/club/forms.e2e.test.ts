import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Iscrizione } from '../../src/app/documents/iscrizione.ts';
import { resources } from '../../src/app/resources.ts';
import { Utils } from '../../src/app/services/utils.ts';
import { state } from '../../src/server/core/process/state.ts';
import { NodeDriver } from '../../src/server/fs/node/node-driver.ts';
import { closeBrowser } from '../../src/server/services/pages/chromium.ts';
import '../../src/server/services/register.ts';
import { describeInChromium } from '../setup/chromium.ts';
import { textOfPdf } from '../setup/pdf-text.ts';
import { FakeClient, startProcess } from '../setup/session.ts';
import { outcome } from '../setup/waiting.ts';

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'forms-'));
const temp = path.join(folder, 'files/temp/forms');
const site = 'http://club.test/club';
const client = new FakeClient();

beforeAll(async () => {
  fs.mkdirSync(path.join(folder, 'resources'));
  fs.mkdirSync(temp, { recursive: true });
  fs.writeFileSync(path.join(temp, 'left-behind.pdf'), '');
  for (const name of ['richiestaassociazioneHTML', 'liberatoriaHTML'] as const) {
    fs.copyFileSync(`src/assets/resources/${name}.html`, path.join(folder, resources[name].slice(3)));
  }
  startProcess();
  state.fs = new NodeDriver({ rootPath: folder, publicUrl: site }) as never;
  await client.start();
  client.session.locale.timeZone = 'Pacific/Auckland';
});
afterAll(async () => {
  await closeBrowser();
  fs.rmSync(folder, { recursive: true });
});

const application = {
  ...{ Cognome: "D'Angelo", Nome: 'Ada', LuogoNascita: 'Bergamo', CittaResidenza: 'Brezzalta' },
  ...{ DataNascita: new Date('1990-02-02T23:30Z'), DataCompilazione: new Date('2024-01-05T10:00Z') },
  DataNascitaGenitore: new Date('1960-05-01T12:00Z'), // the next day there, but kept as noon in UTC
  ...{ ViaResidenza: '<iframe src="file:///etc/passwd">', AnnoIscrizione: 2024 },
} as Iscrizione;

type Form = 'stampaRichiestaAssociazione' | 'stampaLiberatoria' | 'stampaLiberatoriaWeb';

/** Prints a form and gives the file that the client was told to open. */
async function printed(form: Form): Promise<string> {
  const open = vi.spyOn(client.session, 'open').mockImplementation(function* () {
    yield* [];
    return true;
  });
  await outcome(Utils[form](client.session, application));
  const address = String(open.mock.lastCall?.[0]);
  expect(address).toMatch(
    /^http:\/\/club\.test\/club\/files\/temp\/forms\/[\da-z-]{36}\/[a-z-]+\.(pdf|html)$/,
  );
  return path.join(folder, address.slice(site.length));
}

describeInChromium('a form that a browser prints', () => {
  test.each([
    ['stampaRichiestaAssociazione', ["l'anno 2024 a", '05/01/2024'], 'liberatoria'],
    ['stampaLiberatoria', ['stagione 2024/2025.'], '05/01/2024'],
  ] as const)('%s', async (form, own, others) => {
    const timers = vi.spyOn(globalThis, 'setTimeout');
    const file = await printed(form);
    const text = textOfPdf(fs.readFileSync(file));
    for (const part of [
      "sottoscritto/a D'Angelo Ada Nato",
      'il 03/02/1990',
      'il 01/05/1960',
      '<iframe src="file:///etc',
      ...own,
    ]) {
      expect(text).toContain(part.replaceAll(' ', ''));
    }
    expect(text).not.toMatch(new RegExp(`[{}]|${others}`, 'i'));
    expect(fs.readdirSync(temp)).not.toContain('left-behind.pdf');

    const [remove] = timers.mock.calls.find(([, ms]) => ms === 600_000)!;
    timers.mockRestore();
    remove();
    await vi.waitFor(() => expect(fs.existsSync(file)).toBe(false));
  });
});

test('a form opens as a page, and one that fails lets the screen go on', async () => {
  expect(fs.readFileSync(await printed('stampaLiberatoriaWeb'), 'utf8')).toContain('&lt;iframe');
  const said = vi.spyOn(console, 'log').mockImplementation(() => {});
  await outcome(Utils.stampaLiberatoria(client.session, null as never));
  expect(said.mock.lastCall?.[0]).toMatch(/^ECCEZIONE: TypeError/);
  said.mockRestore();
});
