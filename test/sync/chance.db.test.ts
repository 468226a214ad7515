import { beforeAll, expect, onTestFinished } from 'vitest';
import type { Session } from '../../src/server/core/session/session.ts';
import type { Database } from '../../src/server/database/database.ts';
import type { Document } from '../../src/server/documents/document.ts';
import type { DocumentClass, SaveStep } from '../../src/server/documents/types.ts';
import type { Sync } from '../../src/server/sync/sync.ts';
import type { Waiting } from '../../src/shared/coroutine.ts';
import { byChance, type Chance } from '../setup/chance.ts';
import { outcome } from '../setup/waiting.ts';
import { contents, create, loseConnections, outage, Rider, rules, Team, wire, type Phone } from './parts.ts';
import { inStep, useWorld } from './world.ts';

const rounds = 40;
const hour = 3_600_000;

const world = useWorld();
type Below = Chance['below'];

const read = async (sql: string): Promise<unknown[]> =>
  (await outcome((world.cloud.defaultInstance['DBSync'] as Database).runSQL(sql, true))).rows;

/** The cloud's database itself notes each new team, in the transaction that stores it. */
beforeAll(async () => {
  await read(`create table Noted (Code text);
    create function note() returns trigger language plpgsql as
      'begin insert into Noted values (new.Code); return new; end';
    create trigger note after insert on Teams for each row execute function note()`);
});

/** What the users were told. */
class Answers {
  readonly teams = new Set<string>();
  readonly deleted = new Set<string>();
  /** With who has sent it. */
  readonly messages = new Map<string, Session>();
}

/** Does one thing that a user might do, with whatever is there. What is refused is refused. */
async function change(app: Session, below: Below, answers: Answers): Promise<void> {
  const pick = async <D extends Document>(documentClass: new (app: Session) => D): Promise<D | undefined> => {
    const owner = documentClass as unknown as DocumentClass<Team>;
    const found = await outcome(Team.loadCollection.call(owner, app, null, { remote: false }));
    return found.getLoopCollection()[below(found.length || 1)] as D | undefined;
  };
  const what = below(100);
  if (what >= 90) {
    const body = `${app.id} ${answers.messages.size}`;
    await outcome((app.sync as Sync).sendMessage({ ttl: 3600, topics: '*', body }));
    answers.messages.set(body, app);
    return;
  }
  const team = await pick(Team);
  let doc: Document | undefined = team;
  if (!team || what < 20) doc = create(Team, app, { Name: `Team ${below(100)}` });
  else if (what < 35) doc = create(Rider, app, { Team: team.Code, Name: 'Rider' });
  else if (what < 45) team.deleted = true; // refused on the cloud as long as it has riders
  else if (what < 55) {
    doc = await pick(Rider);
    if (doc) doc.deleted = true;
  } else if (what < 75) team.Points = below(3);
  else team.Founded = new Date(below(1e6) * 1e6);
  if (!doc) return;
  const { inserted, deleted } = doc;
  if (!(await outcome(doc.save())) || !(doc instanceof Team)) return;
  if (deleted) answers.deleted.add(doc.Code);
  else if (inserted) answers.teams.add(doc.Code);
}

/** A rule that saves again what is new, on the cloud and on phones alike: one half as it is, the other with more points. */
function* saveAgain(team: Team, { phase }: SaveStep): Waiting<void> {
  if (phase !== 'afterSave' || !team.inserted || team.deleted) return;
  const number = Number(team.Name.split(' ')[1]);
  if (number % 2) team.Points = number;
  if (!(yield* team.save())) throw new Error(team.getDocErrors());
}

/** What goes wrong, or gets well again, while others work. Often nothing does. */
async function disturb(phones: Phone[], below: Below): Promise<void> {
  const phone = phones[below(phones.length)]!;
  const lose = async (): Promise<void> => {
    // One that was lost just before may be the very one that this takes.
    if (!outage.isOn) await loseConnections(world.cloud).catch(() => {});
  };
  const comeBack = (): void => phone.comeBack();
  const endOutage = (): void => {
    outage.isOn = false;
  };
  const events: (() => Promise<void> | void)[] = [
    () => phone.cut(),
    () => phone.leave(),
    comeBack,
    comeBack,
    () => phone.kill(),
    lose,
    lose,
    async () => {
      await lose();
      outage.isOn = true;
    },
    endOutage,
    endOutage,
  ];
  await events[below(2 * events.length)]?.();
}

/** Only what differs: whole databases would be a long text. */
async function difference(phone: Phone): Promise<{ missing: unknown[]; more: unknown[] }> {
  const [there, here] = [await contents(world.cloud), await contents(phone.session)];
  return {
    missing: there.filter((row) => !here.includes(row)),
    more: here.filter((row) => !there.includes(row)),
  };
}

byChance(
  'whatever happens on the way, in the end all databases are equal, and nothing is lost or done twice',
  2,
  async ({ seed, below }) => {
    const answers = new Answers();
    rules.onSave = below(2) ? saveAgain : undefined;
    onTestFinished(() => void (rules.onSave = undefined));
    const heard = new Map<Phone, Set<unknown>>();
    for (let i = 0; i < 3; i++) {
      const bodies = new Set<unknown>();
      const onMessage: Sync['onMessage'] = ({ body }) => void bodies.add(body);
      const phone = await world.phone(`${seed}-${i}`, { maxMessages: 10, onMessage });
      phone.clock = (below(5) - 2) * hour;
      heard.set(phone, bodies);
    }
    const phones = [...heard.keys()];
    await inStep(...phones);
    wire.pass = () => (below(20) ? undefined : 'twice');
    wire.delay = below(3) * 15;
    for (let round = 0; round < rounds; round++) {
      const act = (app: Session): Promise<void> =>
        below(10) < 6 ? change(app, below, answers).catch(() => {}) : Promise.resolve();
      await Promise.all([
        ...phones.map(({ session, killed }) => Promise.race([act(session), killed])),
        ...[world.cloud, world.office].map(act),
        disturb(phones, below),
      ]);
    }
    outage.isOn = false;
    for (const phone of phones) {
      phone.comeBack();
      phone.cut(); // whoever waits for a better time begins now
    }
    await inStep(...phones);
    for (const phone of phones) {
      await expect.poll(() => difference(phone)).toEqual({ missing: [], more: [] });
      const others = [...answers.messages].filter(([, sender]) => !sender.id.startsWith(`${phone.name}-`));
      await expect
        .poll(() => others.filter(([body]) => !heard.get(phone)!.has(body)).map(([body]) => body))
        .toEqual([]);
      phone.stop();
    }
    const there = (await contents(world.cloud)).join();
    const kept = [...answers.teams].filter((code) => !answers.deleted.has(code));
    expect(kept.filter((code) => !there.includes(code))).toEqual([]);
    expect(await read('select Code from Noted group by Code having count(*) > 1')).toEqual([]);
    expect(answers.teams.size).toBeGreaterThan(0);
  },
);
