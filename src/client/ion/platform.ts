import { Client } from '../runtime/namespace.ts';

/** The two looks of the family: "ios", and "md" everywhere else. */
export type Platform = 'ios' | 'md';

/** Every widget of the family reads its look here. It is set once, before the first of them is built. */
export const Ion: { platform: Platform } = (Client['Ion'] ??= { platform: 'md' }) as { platform: Platform };

export function setPlatform(platform: Platform): void {
  Ion.platform = platform;
  const container = document.getElementById('app-ui');
  container?.classList.add(platform === 'ios' ? 'platform-ios' : 'platform-android');
  // The phone's system may have added the other class; style sheets tell the looks by this.
  container?.setAttribute('data-look', platform);
}
