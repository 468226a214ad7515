import type { Resumer, Waiting } from '../../shared/coroutine.ts';
import type { VapidKeys } from './cloud.ts';
import type { PluginProxy } from './proxy.ts';

type Options = { keys?: Partial<VapidKeys> } | undefined;
type Register = (
  this: PluginProxy,
  senderID?: string,
  options?: Options,
  done?: Resumer<unknown>,
) => Waiting<unknown>;

/**
 * Whoever holds the private key can push in the app's name. A browser needs only the public one to register, so the others
 * stay here and are put on the token that it answers.
 */
export const keepingKeys = (register: unknown): Register =>
  function (senderID, options, done) {
    const keys = options?.keys;
    const sent = keys ? { ...options, keys: { publicKey: keys.publicKey } } : options;
    const complete = (token: unknown): unknown =>
      keys && typeof token === 'object' && token !== null ? { ...token, keys } : token;
    const told: typeof done = done && ((token, error) => done(complete(token), error));
    const asked = (register as Register).call(this, senderID, sent as Options, told);
    return {
      *[Symbol.iterator]() {
        return complete(yield* asked);
      },
    };
  };
