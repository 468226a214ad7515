import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { succeeds } from '../outcome.ts';

/** Logs in with an account of the network. What it gives passes as it is. */
const usual = 'public_profile';

const commands = {
  /** The phone's plugin knows the app from its own settings. */
  init: async () => 'OK',
  login: ({ permissions }: { permissions?: string[] }) =>
    phone.facebook.login(permissions?.length ? permissions : [usual]),
  getLoginStatus: () => phone.facebook.getLoginStatus(false),
  logout: () => void succeeds(phone.facebook.logout()),
  showDialog: ({ options }) => void succeeds(phone.facebook.showDialog(options)),
  api: ({ path, permissions }: { path: string; permissions?: string[] }) =>
    phone.facebook.api(path, [usual, ...(permissions ?? [])]),
} satisfies Commands<'facebook'>;
bridges['Facebook'] = { commands };
