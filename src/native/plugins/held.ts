import type { HostedApp } from '../../shared/bridge/phone.ts';

/** What the apps' requests keep open on the phone: watches, players, databases. Each has a name and a way to release it. */
const held = new Map<HostedApp, Map<string, () => void>>();

export function hold(app: HostedApp, name: string, release: () => void): void {
  releaseOne(app, name);
  let ofApp = held.get(app);
  if (!ofApp) held.set(app, (ofApp = new Map()));
  ofApp.set(name, release);
}

export function releaseOne(app: HostedApp, name: string): void {
  const release = held.get(app)?.get(name);
  held.get(app)?.delete(name);
  release?.();
}

/** The app has stopped: what it opened last is closed first. What can't be released must not keep the rest open. */
export function releaseAll(app: HostedApp): void {
  for (const name of [...(held.get(app)?.keys() ?? [])].reverse()) {
    try {
      releaseOne(app, name);
    } catch (error) {
      console.error(`${name} of ${app.name} was not released:`, error);
    }
  }
  held.delete(app);
}
