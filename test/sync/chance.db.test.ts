import { expect, test } from 'vitest';
import type { Session } from '../../src/server/core/session/session.ts';
import type { Document } from '../../src/server/documents/document.ts';
import type { DocumentClass } from '../../src/server/documents/types.ts';
import { numbers } from '../datamap/chance.ts';
import { outcome } from '../setup/waiting.ts';
import { contents, create, Rider, Team, wire, type Phone } from './parts.ts';
import { inStep, useWorld } from './world.ts';

const world = useWorld();
type Below = ReturnType<typeof numbers>;

/** Does one thing that a user might do, with whatever is there. What is refused is refused. */
async function change(app: Session, below: Below): Promise<void> {
  const pick = async <D extends Document>(documentClass: new (app: Session) => D): Promise<D | undefined> => {
    const owner = documentClass as unknown as DocumentClass<Team>;
    const found = await outcome(Team.loadCollection.call(owner, app, null, { remote: false }));
    return found.getLoopCollection()[below(found.length || 1)] as D | undefined;
  };
  const what = below(100);
  const team = await pick(Team);
  let doc: Document | undefined = team;
  if (!team || what < 20) doc = create(Team, app, { Name: `Team ${below(100)}` });
  else if (what < 35) doc = create(Rider, app, { Team: team.Code, Name: 'Rider' });
  else if (what < 45) team.deleted = true; // refused on the cloud as long as it has riders
  else if (what < 55) {
    doc = await pick(Rider);
    if (doc) doc.deleted = true;
  } else if (what < 80) team.Points = below(1000);
  else team.Founded = new Date(below(1e6) * 1e6);
  if (doc) await outcome(doc.save());
}

/** Only what differs: whole databases would be a long text. */
async function difference(phone: Phone): Promise<{ missing: unknown[]; more: unknown[] }> {
  const [there, here] = [await contents(world.cloud), await contents(phone.session)];
  return {
    missing: there.filter((row) => !here.includes(row)),
    more: here.filter((row) => !there.includes(row)),
  };
}

test.each([1, 2])(
  'in the end all three databases are equal, whatever happens on the way (%i)',
  async (seed) => {
    const below = numbers(seed);
    const [one, two] = [
      await world.phone(`one${seed}`, { maxMessages: 10 }),
      await world.phone(`two${seed}`, { maxMessages: 10 }),
    ];
    await inStep(one, two);
    wire.pass = () => (below(20) ? undefined : 'twice');
    for (let round = 0; round < 60; round++) {
      if (round === 20) two.leave();
      if (round === 40) two.comeBack();
      if (!below(7)) [one, two][below(2)]!.cut();
      const actors = [one.session, two.session, world.cloud, world.office].filter(() => below(10) < 6);
      await Promise.all(actors.map((app) => change(app, below)));
    }
    await inStep(one, two);
    for (const phone of [one, two]) {
      await expect.poll(() => difference(phone)).toEqual({ missing: [], more: [] });
      phone.stop();
    }
    expect((await contents(world.cloud)).length).toBeGreaterThan(10);
  },
  120_000, // a busy machine is no reason to fail
);
