import { expect, test } from 'vitest';
import type { Session } from '../../src/server/core/session/session.ts';
import type { Document } from '../../src/server/documents/document.ts';
import { outcome } from '../setup/waiting.ts';
import { contents, create, Rider, Team, type Phone, useWorld, wire } from './world.ts';

const world = useWorld();

/** Numbers below 1 that are the same in each run. */
function chance(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return state / 2 ** 31;
  };
}

/** Does one thing that a user might do, with whatever is there. What is refused is refused. */
async function change(app: Session, random: () => number): Promise<void> {
  const pick = async <D extends Document>(
    documentClass: typeof Team | typeof Rider,
  ): Promise<D | undefined> => {
    const found = await outcome(
      Team.loadCollection.call(documentClass as never, app, null, { remote: false }),
    );
    return found.getLoopCollection()[Math.floor(random() * found.length)] as unknown as D | undefined;
  };
  const what = random();
  const team = await pick<Team>(Team);
  let doc: Document | undefined = team;
  if (!team || what < 0.2) doc = create(Team, app, { Name: `Team ${Math.floor(random() * 100)}` });
  else if (what < 0.35) doc = create(Rider, app, { Team: team.Code, Name: 'Rider' });
  else if (what < 0.45) team.deleted = true; // refused on the cloud as long as it has riders
  else if (what < 0.55) {
    const rider = await pick<Rider>(Rider);
    if (rider) rider.deleted = true;
    doc = rider;
  } else if (what < 0.8) team.Points = Math.floor(random() * 1000);
  else team.Founded = new Date(Math.floor(random() * 1e12));
  if (doc) await outcome(doc.save());
}

test.each(Array.from({ length: Number(process.env['ROUNDS'] ?? 1) }, (_, i) => i + 1))(
  'in the end all three databases are equal, whatever happens on the way (%i)',
  async (seed) => {
    const random = chance(seed * 7919);
    const [one, two] = [
      await world.phone(`one${seed}`, { maxMessages: 10 }),
      await world.phone(`two${seed}`, { maxMessages: 10 }),
    ];
    await Promise.all([one.inStep(), two.inStep()]);
    wire.pass = () => (random() < 0.05 ? 'twice' : undefined);
    for (let round = 0; round < 60; round++) {
      if (round === 20) two.leave();
      if (round === 40) two.comeBack();
      if (random() < 0.15) (random() < 0.5 ? one : two).cut();
      const actors = [one.session, two.session, world.cloud, world.office].filter(() => random() < 0.6);
      await Promise.all(actors.map((app) => change(app, random)));
    }
    await Promise.all([one.inStep(), two.inStep()]);
    // Only what differs: whole databases would be a long text.
    const difference = async (phone: Phone): Promise<unknown[]> => {
      const [there, here] = [await contents(world.cloud), await contents(phone.session)];
      return [
        ...there.filter((row) => !here.includes(row)),
        '|',
        ...here.filter((row) => !there.includes(row)),
      ];
    };
    for (const phone of [one, two])
      await expect
        .poll(() => difference(phone))
        .toEqual(['|'])
        .catch(async (e) => {
          const { state } = await import('../../src/server/core/process/state.ts');
          console.info(
            'DIAG',
            phone.name,
            phone.sync.connectionStatus,
            await outcome(phone.sync.getLastSynchronization('DO')),
            await outcome((world.cloud.sync as any).getLastId('DO')),
            Object.values(state.sessionMap)
              .map((s: any) =>
                [
                  s.id,
                  s.sync.connectionStatus,
                  s.sync.isServer,
                  [...s.sync.courses].map(([h, c]: any) =>
                    [h, c.last, c.running, c.again, c.unconfirmed.size].join(),
                  ),
                ].join(' '),
              )
              .join('\n'),
          );
          throw e;
        });
    expect((await contents(world.cloud)).length).toBeGreaterThan(10);
    one.stop();
    two.stop();
  },
  60_000,
);
