import { expect, test, vi } from 'vitest';
import { clientLibrary, Pools } from './pools.ts';

test('a client that is missing is named, and looked for again', async () => {
  const load = vi.fn(() => Promise.reject<string>(new Error('no such module')));
  const library = clientLibrary('MySQL', 'mysql2', load);
  await expect(library()).rejects.toThrow(
    /^MySQL driver not found\.\nInstall the module "mysql2" and try again\.$/,
  );
  load.mockResolvedValue('client');
  expect([await library(), await library(), load.mock.calls.length]).toEqual(['client', 'client', 2]);
});

test('databases with equal options share a pool; one that failed is made anew', async () => {
  const open = vi.fn((_: object) => ({}));
  const pools = new Pools<object>(open, async () => {});
  const [one, same, other] = await Promise.all(
    [
      { a: 1, b: 2 },
      { a: 1, b: 2 },
      { b: 2, a: 1 },
    ].map((o) => pools.of(o)),
  );
  expect([same === one, other === one]).toEqual([true, false]);
  open.mockImplementationOnce(() => {
    throw new Error('refused');
  });
  await expect(pools.of('x')).rejects.toThrow('refused');
  expect(await pools.of('x')).toEqual({});
});
