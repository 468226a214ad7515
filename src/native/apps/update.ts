import { phone } from '../../web/phone/host.ts';
import { restart } from '../page/restart.ts';
import { setWaitMode } from '../page/popups.ts';
import { state } from '../state.ts';
import type { AppDef } from './app.ts';
import { findInstalled, install } from './install.ts';
import { isSameBuild, type Build } from './install-decision.ts';
import { stop } from './run.ts';

/** One run of an app's installation, with what the user sees of it. */

/** How long the launcher waits before it begins anew. */
const pause = 500;

export async function runInstall(app: AppDef, next: Build): Promise<void> {
  const { root } = app;
  app.installing = { at: 'work', next };
  queueMicrotask(() => app.owner.redraw(app)); // a new app may not be in its list yet
  if (root) {
    setWaitMode(true, state.config.strings['upgrading-app-HTML']);
    stop(app, false);
  }
  try {
    await install(app.name, next);
    const dir = (await findInstalled(app.name))!.address;
    app.record = { ...app.record, ...next, dir, installed: true };
    app.installing = { at: 'rest' };
    if (root) rememberRoot(app.name);
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    console.error(`${app.name} was not updated to ${next.version} of ${next.buildDate}: ${reason}`);
    app.installing = { at: 'failed', next, error: reason };
    if (root) giveUp(app.name, next);
  }
  setWaitMode(false);
  app.owner.save();
  app.owner.redraw(app);
  if (app.installing.at === 'rest') {
    await phone.cache.clear().catch((error) => console.warn('The cache was not cleared:', error));
  }
  if (root) setTimeout(restart, pause);
}

// ---- The first app after an update: which it is, and of which launcher ----

/** Another launcher brings another first app, and forgets an update that was made for the one before. */
export const rootIdentity = (): string =>
  `${state.config.rootApp?.name ?? ''}-${state.config.rootApp?.version ?? ''}`;

function rememberRoot(name: string): void {
  localStorage.setItem('root', name);
  localStorage.setItem('root-lv', rootIdentity());
}

// ---- Builds that could not be installed ----

/**
 * A failed update lets the launcher begin anew, which asks for updates again: the same build would fail for ever. It is tried
 * again when somebody opens the launcher or comes back to it.
 */
const key = 'failed-build';

interface Failure extends Build {
  name: string;
}
let failed: Failure | undefined;

/** Takes over what the page before this one has left. */
export function recallFailure(): void {
  failed = JSON.parse(sessionStorage.getItem(key) ?? 'null') ?? undefined;
  sessionStorage.removeItem(key);
}
export function forgetFailure(): void {
  failed = undefined;
}
function giveUp(name: string, build: Build): void {
  sessionStorage.setItem(key, JSON.stringify({ name, ...build } satisfies Failure));
}
export const isGivenUp = (name: string, build: Build): boolean =>
  failed?.name === name && isSameBuild(failed, build);
