import { afterEach, beforeEach, expect, vi } from 'vitest';
import { install } from '../src/client/ion/install.ts';
import { Client } from '../src/client/runtime/namespace.ts';
import { setHost } from '../src/server/core/host.ts';
import { publish } from '../src/server/core/namespace.ts';
import { deleteSession } from '../src/server/core/process/sessions.ts';
import { startServerApp } from '../src/server/core/process/start.ts';
import { openSession, Session, setSessionClass } from '../src/server/core/session/session.ts';
import { Observer } from '../src/server/core/ui/observe/observer.ts';
import { RemElem, type Child } from '../src/server/core/ui/rem-elem.ts';
import { screen } from '../src/server/core/ui/view.ts';
import type { UiCommand } from '../src/shared/wire/ui-command.ts';
import type { UiEvent } from '../src/shared/wire/ui-event.ts';
import { byChance, Chance } from './setup/chance.ts';
import { elementOf, FakeServer, nodeOf } from './setup/client.ts';
import { pictureOf } from './setup/picture.ts';
import { FakeClient, sent, startProcess, turns } from './setup/session.ts';

class Page extends screen([{ class: 'Container', name: 'root' }]) {}
publish('Test.ChangedPage', Page);

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue()); // each server side says how it notices changes
afterEach(() => {
  RemElem.useProxy = true;
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Others load files, for which this page would wait. */
const isOfScreen = ({ obj, id }: UiCommand): boolean => Boolean(obj) || id === 'ov' || id === 'openView';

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
];

/** Lets much happen on a screen, and gives what its page shows then, and what a page shows that opens only now. */
async function play(
  chance: Chance,
  place: keyof typeof places,
): Promise<{ live: string; anew: string; guest?: string }> {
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
  const picture = (): string => {
    vi.advanceTimersByTime(500);
    return pictureOf(nodeOf(view.root.id).parentElement!, (id) => id in Client.eleMap);
  };
  await follow();

  const all = [view.root as RemElem];
  const put = (child: RemElem): void => {
    const parent = chance.pick(
      all.filter((element) => element.class === 'Container' || element.class === 'IonItem'),
    );
    if (parent === child || parent.isChildOf(child)) return;
    parent.insertBefore(child as unknown as Child, chance.pick([undefined, ...(parent.elements ?? [])])?.id);
  };
  const add = (): void => {
    const list = ['a', 'b'].map((v) => ({ v, n: `Option ${v}` }));
    all.push(new RemElem(view, { class: chance.pick(classes), list } as never, view.root));
    put(all.at(-1)!);
  };
  const steps = {
    add,
    moveOrBringBack: () => all.length > 1 && put(chance.pick(all.slice(1))),
    remove() {
      const parent = chance.pick(all);
      if (parent.elements?.length) parent.removeChild(chance.pick(parent.elements));
    },
    hideOrShow: () => Object.assign(chance.pick(all), { visible: chance.below(2) === 1 }),
    name: () => Object.assign(chance.pick(all), { className: chance.pick(['', 'a', 'b c']) }),
    paint: () => Object.assign(chance.pick(all).style, { color: chance.pick(['', 'red']) }),
    fill: () => Object.assign(chance.pick(all.slice(1)) ?? {}, { value: chance.pick(['', 'a', 'b']) }),
    async enter() {
      const [{ id, class: name }, propValue] = [chance.pick(all), chance.pick(['', 'typed', 'a'])];
      await follow();
      if (!name.includes('Input') || !Client.eleMap[id] || !elementOf(id).isVisible()) return;
      elementOf(id).setProperty({ propName: 'value', propValue });
      server.take(structuredClone(page.events()));
    },
  };
  for (let i = 0; i < 6; i++) add();
  const arrival = chance.below(25);
  let toldToGuest: (() => UiCommand[]) | undefined;
  for (let i = 0; i < 25; i++) {
    if (i === arrival) toldToGuest = await server.join?.();
    await chance.step(steps);
    if (chance.below(2)) await follow();
  }
  await follow();
  const live = picture();
  new FakeServer().send({ id: 'openView', cnt: structuredClone(view.getConfig()) });
  const anew = picture();
  if (!toldToGuest) return { live, anew };
  const guestPage = new FakeServer();
  Client.id = 'guest';
  for (const command of toldToGuest()) {
    guestPage.send(structuredClone(command));
    vi.advanceTimersByTime(500);
  }
  return { live, anew, guest: picture() };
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
    const { live: onCloud } = await play(chance, 'cloud');
    const { live, anew } = await play(new Chance(chance.seed), 'page');
    expect(live).toEqual(onCloud);
    expect(live).toEqual(anew);
  },
);
