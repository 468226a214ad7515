import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { succeeds } from '../outcome.ts';
import { usualScopes } from './scopes.ts';

/** Logs in with an account of the network. What it gives passes as it is. */
const commands = {
  /** The phone's plugin knows the app from its own settings. */
  init: async () => 'OK',
  login: async ({ scopes, prompt }: { scopes?: string[]; prompt?: boolean }) =>
    (await phone.linkedin.login(scopes?.length ? scopes : usualScopes, Boolean(prompt))) || 'OK',
  logout: () => void succeeds(phone.linkedin.logout()),
  getActiveSession: () => phone.linkedin.getActiveSession(),
  get: ({ path }) => phone.linkedin.getRequest(path),
  post: ({ path, body }) => phone.linkedin.postRequest(path, body),
  openProfile: ({ memberId }) => phone.linkedin.openProfile(memberId),
} satisfies Commands<'linkedin'>;
bridges['Linkedin'] = { commands };
