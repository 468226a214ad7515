import { expect, test } from 'vitest';
import { Share } from '../../../shared/shares.ts';
import { Places } from './places.ts';

/** Somebody who has used so many milliseconds. */
function share(used: number, within?: Share): Share {
  const one = new Share(1, within);
  one.add(used, performance.now());
  return one;
}

test('nobody takes more than half of the places, and the next free one goes to whoever has used the least', async () => {
  const places = new Places(4, 10_000, 'No place');
  const group = new Share(1);
  const [greedy, modest] = [share(100, group), share(10, group)];
  const got: string[] = [];
  const take = async (who: Share, name: string) => {
    const leave = await places.take(who);
    got.push(name);
    return leave;
  };
  const [first, second] = [await take(greedy, 'greedy 1'), await take(greedy, 'greedy 2')];
  const rest = [take(greedy, 'greedy 3'), take(modest, 'modest')];
  await take(share(1000), 'neighbour');
  first();
  first(); // twice is harmless
  await rest[1];
  expect(got).toEqual(['greedy 1', 'greedy 2', 'neighbour', 'modest']);
  second();
  await rest[0];
});

test('nobody waits for ever, or takes a place too late', async () => {
  const places = new Places(1, 10, 'No place');
  const leave = await places.take();
  await expect(places.take()).rejects.toThrow('No place within 0.01 s');
  leave();
  (await places.take())();
});

test('who has waited for the others of the group does not wait as long again for everybody else', async () => {
  const places = new Places(2, 200, 'No place');
  const [busy, modest] = [share(100), share(1)];
  const leave = await places.take(busy);
  await places.take(share(1));
  void places.take(modest);
  const outcome = places.take(busy).catch(() => 'late');
  const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  const tooLong = pause(300);
  await pause(120);
  leave();
  expect(await Promise.race([outcome, tooLong])).toBe('late');
});
