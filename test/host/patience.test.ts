import { expect, test, vi } from 'vitest';
import { Page, start, useHost, visit } from './fixture.ts';

/** Hosts with so little patience that a slow machine would outlast it: each is asked only for what is to take too long. */

const hasty = useHost({}, { answer: 50 });
const watchful = useHost({}, { watch: 1000 });

test('a request that the app never answers gets a 504', async () => {
  expect((await fetch(`${hasty.origin}/club/?mode=rest&silent=1`)).status).toBe(504);
});

test('a process that hangs is ended, and the app starts again', async () => {
  const page = new Page(watchful.origin, await visit(watchful.host.address));
  page.say(start, { id: 'hang' });
  expect(await page.redirected()).toBe('/club/');
  page.close();
  await vi.waitUntil(async () => (await fetch(`${watchful.origin}/club/?mode=rest`)).ok);
});
