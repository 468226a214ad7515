import { expect, test } from 'vitest';
import { callersOf } from './callers.ts';
import { all, askedHere, placesOfFlow, run, settled, type Waiting } from './coroutine.ts';
import { prepare } from './waiting-methods.ts';

Error.stackTraceLimit = 50; // as in the app process

/** Each method waits before it goes further down, so that no stack holds two of them. */
class Shop {
  failure: unknown;
  places: Error[] = [];

  *read(): Waiting<void> {
    yield* settled(Promise.resolve());
    this.places = placesOfFlow();
    yield* settled(Promise.reject(new Error('relation "shop" does not exist')));
  }
  *open(): Waiting<void> {
    yield* settled(Promise.resolve());
    yield* this.read();
  }
  *openAll(): Waiting<void> {
    yield* settled(Promise.resolve());
    yield* all([this.open()]);
  }
  *save(): Waiting<boolean> {
    return yield* askedHere(store(this));
  }
  *order(): Waiting<void> {
    yield* settled(Promise.resolve());
    if (!(yield* this.save())) throw this.failure;
  }
}
prepare(Shop.prototype, () => undefined);

/** Deals with the error itself. */
function* store(shop: Shop): Waiting<boolean> {
  yield* settled(Promise.resolve());
  try {
    yield* shop.read();
    return true;
  } catch (error) {
    shop.failure = error;
    return false;
  }
}

test.each([
  ['open', ['read', 'open']],
  ['openAll', ['read', 'open', 'openAll']],
  ['order', ['read', 'save', 'order']],
] as const)('an error knows all who have waited for it: %s', async (method, names) => {
  const shop = new Shop();
  const error = await new Promise((done) => run(shop[method](), (_, failure) => done(failure)));
  const lines = callersOf(error, shop.places).filter((line) => line.startsWith('Shop.'));
  expect(lines).toEqual(
    names.map((name) => expect.stringMatching(`^Shop.${name} .+callers.test.ts:\\d+:\\d+`)),
  );
});
