import { afterEach, beforeEach, expect, vi } from 'vitest';
import { install } from '../src/client/ion/install.ts';
import type { IonTabs } from '../src/client/ion/tabs/tabs.ts';
import { Client } from '../src/client/runtime/namespace.ts';
import { setHost } from '../src/server/core/host.ts';
import { publish } from '../src/server/core/namespace.ts';
import { deleteSession } from '../src/server/core/process/sessions.ts';
import { startServerApp } from '../src/server/core/process/start.ts';
import { openSession, Session, setSessionClass } from '../src/server/core/session/session.ts';
import { Observer } from '../src/server/core/ui/observe/observer.ts';
import { RemElem, type Child } from '../src/server/core/ui/rem-elem.ts';
import { screen } from '../src/server/core/ui/view.ts';
import type { Definition } from '../src/server/core/ui/definition.ts';
import type { DataMap } from '../src/server/datamap/datamap.ts';
import '../src/server/datamap/register.ts';
import type { UiCommand } from '../src/shared/wire/ui-command.ts';
import type { UiEvent } from '../src/shared/wire/ui-event.ts';
import { columns } from './datamap/chance.ts';
import { byChance, Chance } from './setup/chance.ts';
import { elementOf, FakeServer, nodeOf } from './setup/client.ts';
import { pictureOf } from './setup/picture.ts';
import { FakeClient, sent, startProcess, turns } from './setup/session.ts';
import { outcome } from './setup/waiting.ts';

const row = {
  class: 'Container',
  name: 'riga',
  children: [
    { class: 'Input', name: 'titolo' },
    { class: 'IonInput', name: 'campo' },
  ],
} as const;
const full = [{ class: 'Span' }] as const; // a page without content is only a button
const tree = [
  {
    class: 'Container',
    name: 'root',
    children: [
      { class: 'Container', name: 'lista', children: [row] },
      {
        class: 'IonTabs',
        name: 'schede',
        children: [
          { class: 'IonTab', name: 'una', title: 'One', children: full },
          { class: 'IonTab', name: 'altra', title: 'Other', children: full },
        ],
      },
    ],
  },
  {
    class: 'DataMap',
    name: 'eventi',
    p: columns,
    template: 'riga',
    fills: { titolo: 'Titolo', campo: 'Titolo' },
  },
] as const satisfies readonly Definition[];
class Page extends screen(tree) {}
publish('Test.ChangedPage', Page);

class Part extends screen([
  { class: 'Container', name: 'box', children: [{ class: 'Input', name: 'campo' }] },
  { class: 'Span' },
] as const) {}
publish('Test.Part', Part);

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue()); // each server side says how it notices changes
afterEach(() => {
  RemElem.useProxy = true;
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Others load files, for which this page would wait. */
const isOfScreen = ({ obj, id }: UiCommand): boolean =>
  Boolean(obj) || ['ov', 'openView', 'popup', 'closePopup'].includes(id ?? '');

interface ServerSide {
  session: Session;
  take(events: UiEvent[]): void;
  /** What it has said since it was asked last. */
  said(): Promise<UiCommand[]>;
  /** Brings a guest into the session; the result gives all that it has been told of the screen since. */
  join?(): Promise<() => UiCommand[]>;
}

const places = {
  async cloud(): Promise<ServerSide> {
    RemElem.useProxy = true;
    startProcess();
    const client = new FakeClient();
    await client.start();
    let place = sent.length;
    return {
      session: client.session,
      take: (events: UiEvent[]) => void client.send(...events),
      async said() {
        await turns();
        const commands = client.commandsSince(place);
        place = sent.length;
        return commands.filter(isOfScreen);
      },
      async join() {
        const joined = sent.length;
        const guest = new FakeClient(client.sid);
        await guest.start();
        return () => guest.commandsSince(joined).filter(isOfScreen);
      },
    };
  },
  async page(): Promise<ServerSide> {
    RemElem.useProxy = false;
    Observer.observers.clear(); // a page begins with none
    setHost({ mode: 'page', send() {}, exit() {}, install() {} });
    startServerApp();
    deleteSession('S1');
    const session = openSession('S1');
    const said: UiCommand[] = [];
    Object.assign(session, {
      proxy: { send: (_: Session, commands: UiCommand[]) => void said.push(...commands) },
    });
    session.processRequest([{ id: 'onStart', content: {} }]);
    return {
      session,
      take: (events: UiEvent[]) => session.processRequest(events),
      async said() {
        Observer.observeObservers();
        await turns();
        return said.splice(0).filter(isOfScreen);
      },
    };
  },
};

const classes = [
  'Container',
  'Span',
  'Button',
  'Input',
  'IonItem',
  'IonLabel',
  'IonInput',
  'IonToggle',
  'IonSelect',
  'IonCheckbox',
  'IonSearchbar',
  'IonButton',
  'IonBadge',
  'IonCard',
  'Link',
  'IonRadio',
  'IonSegment',
  'IonDateTime',
  'IonList',
  'IonToolbar',
  'IonAutoComplete',
  'AltContainer',
  'MenuList',
  'MenuItem',
  'Image',
  'IonNote',
  'IonText',
  'IonIcon',
  'IonAvatar',
  'IonThumbnail',
  'IonSpinner',
  'IonCardSection',
  'IonTitle',
  'IonGrid',
  'IonNavBar',
  'IonHeader',
  'IonSegmentButton',
];

/** Lets much happen on a screen, and gives what its page shows then, and what a page shows that opens only now. */
async function play(
  chance: Chance,
  place: keyof typeof places,
): Promise<{ live: string; withoutIds: string; anew: string; guest?: string }> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  setSessionClass(Session);
  const server = await places[place]();
  const view = server.session.show(Page);
  const page = new FakeServer();
  install();
  const follow = async (): Promise<void> => {
    for (let commands = await server.said(); commands.length; commands = await server.said()) {
      page.send(...structuredClone(commands));
      vi.advanceTimersByTime(500);
      server.take(structuredClone(page.events()));
    }
  };
  const picture = (isKnown = (id: string): boolean => id in Client.eleMap): string => {
    vi.advanceTimersByTime(1000); // tabs have painted their bar twice
    return pictureOf(nodeOf(view.root.id).parentElement!, isKnown);
  };
  await follow();

  const rows = view.eventi as DataMap;
  const { root, lista, schede, una, altra } = view;
  const pages: RemElem[] = [una, altra];
  const parts: Part[] = [];
  const all: RemElem[] = [root, lista, schede, ...pages];
  const holders = (): RemElem[] =>
    all.filter(
      (one) => /^(Container|IonItem|IonToolbar|IonList|IonCard|Link)$/.test(one.class) && one !== lista,
    );
  const put = (child: RemElem): void => {
    const parent = chance.pick([...holders(), ...pages]);
    if (pages.includes(child) || parent === child || parent.isChildOf(child)) return;
    parent.insertBefore(child as unknown as Child, chance.pick([undefined, ...(parent.elements ?? [])])?.id);
  };
  const add = (): void => {
    const list = ['a', 'b'].map((v) => ({ v, n: `Option ${v}` }));
    all.push(new RemElem(view, { class: chance.pick(classes), list } as never, view.root));
    put(all.at(-1)!);
  };
  const anyRow = () => rows.rows[chance.below(rows.length || 1)] ?? null;
  const anyField = async (): Promise<string | undefined> => {
    await follow();
    const shown: (RemElem & { disabled?: boolean })[] = [];
    root.allElements(shown);
    const { id, class: name, disabled } = chance.pick(shown);
    return name.includes('Input') && !disabled ? id : undefined;
  };
  const answer = (): void => {
    const [cbId] = Object.keys(server.session.popupBoxCallback);
    if (cbId) server.take([{ id: 'popupBoxReturn', content: { cbId, res: 1 } }]);
  };
  const steps = {
    add,
    addScreen() {
      const part = server.session.createView({ class: 'Test.Part' }) as Part;
      parts.push(part);
      all.push(part.box);
      put(part as never);
    },
    moveOrBringBack: () =>
      put(chance.pick([...all.slice(1), ...parts.filter(({ isOpen }) => isOpen)] as RemElem[])),
    remove() {
      const parent = chance.pick(holders());
      if (parent.elements?.length) parent.removeChild(chance.pick(parent.elements));
    },
    hideOrShow: () => Object.assign(chance.pick(all), { visible: chance.below(2) === 1 }),
    disable: () => Object.assign(chance.pick(all), { disabled: chance.below(2) === 1 }),
    tip: () => Object.assign(chance.pick(all), { tooltip: chance.pick(['', 'Tip']) }),
    name: () => Object.assign(chance.pick(all), { className: chance.pick(['', 'a', 'b c']) }),
    paint: () => Object.assign(chance.pick(all).style, { color: chance.pick(['', 'red']) }),
    fill: () => Object.assign(chance.pick(all.slice(1)), { value: chance.pick(['', 'a', 'b']) }),
    turnPage: () => (schede.selectedPage = chance.below(pages.length)),
    async pressTab() {
      await follow();
      const tabs = Client.eleMap[schede.id] as unknown as IonTabs | undefined;
      if (!tabs?.isVisible() || (schede as { disabled?: boolean }).disabled) return;
      tabs.selectPage(chance.below(pages.length));
      tabs.sendPage();
      server.take(structuredClone(page.events()));
    },
    addRow: () => rows.add({ Titolo: chance.pick(['a', 'b']) }, { index: chance.below(rows.length + 1) }),
    removeRow: () => rows.remove(anyRow()),
    changeRow: () => anyRow()?.setValue('Titolo', chance.pick(['', 'a', 'b'])),
    move: () => void (rows.position = chance.below(rows.length || 1)),
    clear: () => chance.below(3) || rows.clear(),
    hideOrShowRow: () => Object.assign(anyRow() ?? {}, { hidden: chance.below(2) === 1 }),
    sort: () => (rows.orderBy = chance.pick(['Titolo', 'Titolo desc', null])),
    async enter() {
      const id = await anyField();
      const propValue = chance.pick(['', 'typed', 'a']);
      if (!id || !Client.eleMap[id] || !elementOf(id).isVisible()) return;
      elementOf(id).setProperty({ propName: 'value', propValue });
      server.take(structuredClone(page.events()));
    },
    async enterElsewhere() {
      const obj = await anyField();
      const content = { name: 'value', value: chance.pick(['', 'else', 'a']), clid: 'another' };
      if (obj) server.take([{ obj, id: 'chgProp', content }]);
    },
    ask: () => void outcome(server.session.popup({ type: chance.pick(['alert', 'actionsheet']) })),
    answer,
  };
  for (let i = 0; i < 6; i++) add();
  const arrival = chance.below(25);
  let toldToGuest: (() => UiCommand[]) | undefined;
  for (let i = 0; i < 25; i++) {
    if (i === arrival) toldToGuest = await server.join?.();
    await chance.step(steps);
    if (chance.below(2)) await follow();
  }
  while (Object.keys(server.session.popupBoxCallback).length) answer();
  await follow();
  const live = picture();
  const withoutIds = picture(() => false);
  new FakeServer().send({ id: 'openView', cnt: structuredClone(view.getConfig()) });
  const anew = picture();
  if (!toldToGuest) return { live, withoutIds, anew };
  const guestPage = new FakeServer();
  Client.id = 'guest';
  for (const command of toldToGuest()) {
    guestPage.send(structuredClone(command));
    vi.advanceTimersByTime(500);
  }
  return { live, withoutIds, anew, guest: picture() };
}

byChance('a screen that was changed step by step equals the same one drawn anew', 40, async (chance) => {
  const { live, anew, guest } = await play(chance, 'cloud');
  expect(live).toEqual(anew);
  expect(guest).toEqual(anew);
});

byChance(
  'a page with both sides shows what one shows whose server side is on the cloud',
  40,
  async (chance) => {
    const onCloud = await play(chance, 'cloud');
    const { live, withoutIds, anew } = await play(new Chance(chance.seed), 'page');
    expect(withoutIds).toEqual(onCloud.withoutIds); // rows get their ids when they are shown
    expect(live).toEqual(anew);
  },
);
