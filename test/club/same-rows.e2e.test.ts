import fs from 'node:fs';
import type { Locator, Page } from 'playwright-core';
import pg from 'pg';
import { expect, test } from 'vitest';
import { describeInChromium } from '../setup/chromium.ts';
import { enter, press, select, shown } from '../setup/fingers.ts';
import { logIn, useClubHost } from './host.ts';

describeInChromium('what staff enter, each with a photo that is saved at once,', () => {
  const club = useClubHost();

  const labelled = (page: Page, label: string): Locator =>
    page.getByLabel(label, { exact: true }).locator('visible=true').first();
  async function fill(page: Page, texts: Record<string, string>): Promise<void> {
    for (const [label, text] of Object.entries(texts)) await enter(labelled(page, label), text);
  }
  async function photographAndSave(photo: Locator): Promise<void> {
    const page = photo.page();
    await press(photo);
    await press(shown(page, 'Scatta foto'));
    await page.getByRole('button', { name: 'Scatta', exact: true }).click();
    await page.locator('#getPicture-overlay').waitFor({ state: 'detached' });
    const save = await labelled(page, 'Salva').elementHandle();
    await press(labelled(page, 'Salva'));
    await save!.waitForElementState('hidden');
  }
  const back = (page: Page): Locator => page.locator('.back-button:visible');

  async function enterAll(page: Page): Promise<void> {
    await logIn(page, club.staff);
    for (const text of ['Profilo', 'Le mie MTB']) await press(shown(page, text));
    await press(labelled(page, 'Nuova MTB'));
    await fill(page, { Nome: 'Lampo', Descrizione: 'Rossa', Anno: '2020' });
    await select(page, 'Mese', 'Marzo');
    await photographAndSave(page.getByAltText('La foto della bici'));
    await press(back(page));

    await press(shown(page, 'Attività'));
    await press(labelled(page, 'Nuovo evento'));
    await select(page, 'Tipo attività', 'Escursioni');
    await select(page, 'Location', 'Valdessa');
    await fill(page, { Titolo: 'Gita', Descrizione: 'Bella', Km: '25' });
    for (const label of ['Da data', 'Ora']) {
      await press(labelled(page, label));
      await press(shown(page, 'Ok'));
    }
    await press(page.locator('.input-readonly:visible').first());
    const place = page.getByPlaceholder('Indirizzo');
    await enter(place, 'Malga');
    await back(page).click(); // at once
    await place.waitFor({ state: 'detached' });
    await photographAndSave(page.locator('ion-card img:visible').last());

    await press(page.locator('.bar-button-menutoggle:visible'));
    await press(shown(page, 'Merchandising'));
    await press(labelled(page, 'Nuovo gadget'));
    await fill(page, { Titolo: 'Thermos', Prezzo: '9.5', Taglia: 'U', 'Numero Pezzi': '5' });
    await select(page, 'Tipo', 'Prenotabile');
    await photographAndSave(page.getByAltText('FOTO 1'));
  }

  /** The rows that have come, without what is never the same. */
  async function readRows(): Promise<object[][]> {
    const folder = `${club.folder}/database`;
    const database = new pg.Client({
      ...{ host: '127.0.0.1', user: 'postgres', database: 'club-DBCorvalle' },
      port: Number(fs.readFileSync(`${folder}/postmaster.pid`, 'utf8').split('\n')[3]),
      password: fs.readFileSync(`${club.folder}/database-password`, 'utf8').trim(),
    });
    await database.connect();
    const tables = [];
    for (const [table, own] of [
      ['Mtb', "Nome = 'Lampo'"],
      ['Eventi', "Titolo = 'Gita'"],
      ['Merchandising', "NomeProdotto = 'Thermos'"],
    ]) {
      const { rows } = await database.query<object>(`select * from ${table} where ${own}`);
      tables.push(rows.map((row) => Object.fromEntries(Object.entries(row).map(withoutChance))));
    }
    await database.end();
    return tables;
  }
  const withoutChance = ([column, value]: [string, unknown]): [string, unknown] => {
    if (/^(codice|oraritrovo|datainserimento)$/.test(column)) return [column, typeof value];
    const isPhoto = typeof value === 'string' && /^[\da-f-]{36}\.jpg$/.test(value);
    return [column, isPhoto ? 'a photo' : value];
  };

  test('ends in the same rows from a browser and from the page that runs as on a phone', async () => {
    await enterAll(await club.visit());
    const phone = await club.visit();
    await club.bringServerSide(phone);
    await enterAll(phone);
    const [bikes, events, items] = await readRows();
    const alike = (values: object): unknown[] => [expect.objectContaining(values), expect.anything()];
    expect(bikes).toEqual(alike({ foto: 'a photo' }));
    expect(events).toEqual(alike({ filefoto: 'a photo', luogoritrovo: 'Malga' }));
    expect(items).toEqual(alike({ foto1: 'a photo' }));
    for (const [browser, page] of [bikes!, events!, items!]) expect(page).toEqual(browser);
  });
});
