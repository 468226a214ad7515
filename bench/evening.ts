import { readFile } from 'node:fs/promises';
import { io, type Socket } from 'socket.io-client';
import { prove } from '../src/app/cloud/login.ts';
import { databaseOf, sql } from '../src/app/cloud/sql.ts';
import { CVDB } from '../src/app/documents/registry.ts';
import type { Utente } from '../src/app/documents/utente.ts';
import { state } from '../src/server/core/process/state.ts';
import { Session } from '../src/server/core/session/session.ts';
import type { ElementConfig, Insertion, ViewConfig } from '../src/shared/wire/element-config.ts';
import type { UiCommand } from '../src/shared/wire/ui-command.ts';
import type { UiEvent } from '../src/shared/wire/ui-event.ts';
import { outcome, timed, withDatabase } from './database.ts';
import { withHost } from './host.ts';
import type { Figure } from './server-core.ts';
import { fillSmallClub } from './small-club.ts';

/** A summer evening: many members sit before Home, and within a quarter of a minute all of them join one event. */

interface Club {
  readonly name: string;
  /** How many join. */
  readonly members: number;
  /** What makes it out of the small one. */
  readonly script?: string;
  /** Milliseconds that the median member may wait for the list of events, and then for a place. */
  readonly list: number;
  readonly joining: number;
}

const clubs: readonly Club[] = [
  { name: 'small club', members: 1000, list: 1000, joining: 500 },
  { name: 'club of ten years', members: 300, script: 'bench/ten-years.sql', list: 40, joining: 40 },
];

const within = 15_000;
/** So many come to Home at a time. */
const atOnce = 20;
/** The place of the tab of the venue where the event is. */
const quarzeno = 2;

interface Login {
  email: string;
  token: string;
}

/** Gives the logins of as many more members, and puts an event before all others. */
async function fill({ members, script }: Club): Promise<Login[]> {
  const app = new Session('evening');
  const db = databaseOf(app);
  if (script) await outcome(sql(app, await readFile(script, 'utf8')));
  const rows = await outcome(
    sql<{ code: string; email: string }>(
      app,
      `insert into Utenti (Codice, Nome, Cognome, NickName, Email, "Password", Ruolo, Foto, AccettaInformativa)
      select substr(md5(random()::text), 1, 24), 'Ada', 'Rossi', 'ada' || n, 'ada' || n || '@example.net', '', 'G',
        md5(n::text) || '.jpg', true
      from generate_series(1, $1) as n returning Codice as code, Email as email`,
      members,
    ),
  );
  await outcome(
    sql(
      app,
      `update Eventi set DaData = current_date, Stato = 'I', "Location" = 'B', Prenotabile = true, Aperto = true,
        DataScadenzaPr = null, PostiDisponibili = $1
      where Codice = (select Codice from Eventi where Stato = 'I' order by DaData limit 1)`,
      2 * members,
    ),
  );
  const logins: Login[] = [];
  for (const { code, email } of rows) {
    prove(app, code);
    logins.push({
      email,
      token: await outcome(CVDB.Accesso.creaTokenAccesso(app, { Codice: code } as Utente)),
    });
  }
  await outcome(db.closeConnection());
  delete state.sessionMap[app.id];
  return logins;
}

/** A member's page, as far as it knows where to tap. */
class Page {
  readonly #socket: Socket;
  readonly #sid: string;
  /** The first element of each name. */
  readonly #ids = new Map<string, string>();
  /** The elements that have been disabled at first. */
  readonly #usable = new Set<string>();
  #isThere: ((command?: UiCommand) => void) | undefined;

  constructor(address: string, { email, token }: Login, ids: Record<string, string>) {
    this.#sid = ids['sid']!;
    const cookie = `cvrem=${email}; cvrpw=${token}`;
    const options = { transports: ['websocket'], forceNew: true, extraHeaders: { cookie } };
    this.#socket = io(new URL(address).origin, options);
    this.#socket.on('appmsg', ({ content }: { content: UiCommand[] }) => {
      for (const command of content) {
        const { id, cnt } = command;
        if (id === 'ov') for (const element of (cnt as ViewConfig).elements) this.#keep(element);
        if (id === 'ib') this.#keep((cnt as Insertion).child);
        if (id === 'ue' && (cnt as { disabled?: boolean }).disabled === false) this.#usable.add(command.obj!);
        this.#isThere?.(command);
      }
    });
    this.#socket.emit('asid', { ...ids, appname: 'club' });
    this.#send({ id: 'onStart', content: { language: 'it-IT' } }, { id: 'defineStyle' });
  }

  #keep(element: ElementConfig | ViewConfig): void {
    const { id, n, children, elements } = element as ElementConfig & Partial<ViewConfig>;
    if (n && !this.#ids.has(String(n))) this.#ids.set(String(n), id);
    for (const child of children ?? elements ?? []) this.#keep(child);
  }
  #send(...events: UiEvent[]): void {
    this.#socket.emit('appmsg', { sid: this.#sid, events });
  }

  tap(name: string): void {
    this.#send({ obj: this.#ids.get(name)!, id: 'onClick' });
  }
  openTab(place: number): void {
    const obj = this.#ids.get('Tabs')!;
    const choice = { obj, id: 'chgProp', content: { name: 'selectedPage', value: place } };
    this.#send(choice, { obj, id: 'onChangePage', content: {} });
  }
  /** Waits until an element of that name has come. */
  shows(name: string): Promise<void> {
    return this.#until(() => this.#ids.has(name));
  }
  /** Waits until it can be tapped, too. */
  offers(name: string): Promise<void> {
    return this.#until(() => this.#usable.has(this.#ids.get(name)!));
  }
  /** Waits until the navigation is back at Home, where alone there is a menu. */
  isHome(): Promise<void> {
    return this.#until(
      (command) => (command?.cnt as { menuButton?: boolean } | undefined)?.menuButton === true,
    );
  }
  #until(isSo: (command?: UiCommand) => boolean): Promise<void> {
    return new Promise((done) => {
      this.#isThere = (command) => {
        if (!isSo(command)) return;
        this.#isThere = undefined;
        done();
      };
      this.#isThere();
    });
  }
  close(): void {
    this.#socket.close();
  }
}

async function enter(address: string, login: Login): Promise<Page> {
  const entry = await fetch(address, { redirect: 'manual' });
  const cookies = entry.headers.getSetCookie().map((cookie) => cookie.split(';')[0]!.split('='));
  const page = new Page(address, login, Object.fromEntries(cookies) as Record<string, string>);
  await page.shows('Tabs');
  return page;
}

const pause = (milliseconds: number): Promise<void> => new Promise((done) => setTimeout(done, milliseconds));
const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!;

export async function measureEvening(): Promise<Figure[]> {
  const figures: Figure[] = [];
  for (const club of clubs) figures.push(...(await play(club)));
  return figures;
}

const play = (club: Club): Promise<Figure[]> =>
  withDatabase(async (database) => {
    const { name, members, list, joining } = club;
    await fillSmallClub(database);
    const logins = await fill(club);
    const limits = { SESSIONS_PER_ADDRESS: String(2 * members) };
    return await withHost({ DATABASE_URL: database, ...limits }, async (address) => {
      const pages: Page[] = [];
      const waiting = [...logins];
      const letIn = async (): Promise<void> => {
        for (let login = waiting.pop(); login; login = waiting.pop()) pages.push(await enter(address, login));
      };
      await Promise.all(Array.from({ length: atOnce }, letIn));
      await pause(2000);

      const lists: number[] = [];
      const joins: number[] = [];
      const start = performance.now();
      await Promise.all(
        pages.map(async (page, i) => {
          await pause((i / members) * within);
          lists.push(await timed(() => (page.openTab(quarzeno), page.shows('btnPartecipaB'))));
          page.tap('btnPartecipaB');
          await page.offers('btnPartecipa');
          joins.push(await timed(() => (page.tap('btnPartecipa'), page.isHome())));
        }),
      );
      const all = performance.now() - start;
      for (const page of pages) page.close();
      const joined = await countJoined();
      if (joined !== members) throw new Error(`${joined} of ${members} have joined`);
      return [
        {
          what: `${name}: ${members} members join one event within 15 s`,
          measured: all / 1000,
          limit: 17,
          unit: 's',
        },
        {
          what: `${name}: the list of events meanwhile, median`,
          measured: median(lists),
          limit: list,
          unit: 'ms',
        },
        { what: `${name}: joining meanwhile, median`, measured: median(joins), limit: joining, unit: 'ms' },
      ];
    });
  }, 'DBCorvalle');

async function countJoined(): Promise<number> {
  const app = new Session('count');
  const ours = `select count(*) from Partecipanti join Utenti on Utenti.Codice = IDUtente
    where Email like '%@example.net' and Tipo = 'E'`;
  const [row] = await outcome(sql<{ count: number }>(app, ours));
  await outcome(databaseOf(app).closeConnection());
  delete state.sessionMap[app.id];
  return row!.count;
}
