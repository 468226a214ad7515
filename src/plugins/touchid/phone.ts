import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { eitherWay, succeeds } from '../outcome.ts';

/** Passwords that the phone keeps, and gives back when it knows the finger. */
const commands = {
  isAvailable: () => succeeds(phone.fingerprints.isAvailable()),
  async save({ key, password }) {
    await phone.fingerprints.save(key, password);
    return true;
  },
  has: ({ key }) => succeeds(phone.fingerprints.has(key)),
  delete: ({ key }) => succeeds(phone.fingerprints.delete(key)),
  /** Gives the password, or the code of the failure. */
  verify: ({ key, message }) => eitherWay(phone.fingerprints.verify(key, message)),
} satisfies Commands<'touchid'>;
bridges['Touchid'] = { commands };
