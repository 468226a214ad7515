import type { AppRecord } from './record.ts';

/** Which build of an app lies on the phone, or is to lie there. */
export type Build = Pick<AppRecord, 'url' | 'version' | 'buildDate'>;

export const buildOf = ({ url, version, buildDate }: Build): Build => ({ url, version, buildDate });

const shipped = 'root:';
export const isShipped = ({ url }: Pick<AppRecord, 'url'>): boolean => url.startsWith(shipped);
const sourceOf = ({ url }: Build): string => (isShipped({ url }) ? url.slice(shipped.length) : url);

export const isSameBuild = (one: Build, other: Build): boolean =>
  sourceOf(one) === sourceOf(other) && one.version === other.version && one.buildDate === other.buildDate;

/**
 * Whether the app's package has to be installed, now that somebody has said something about the app. An entry of the
 * launcher's own list starts no install, unless one was cut off.
 */
export function mustInstall(
  before: AppRecord,
  after: AppRecord,
  { isStored, hasFailed }: { isStored: boolean; hasFailed: boolean },
): boolean {
  const wasCutOff = after.installing;
  if (after.online || !after.url || isShipped(after) || (isStored && !wasCutOff)) return false;
  if (after.root && after.installed && !sourceOf(before)) return false; // it came with the launcher
  return hasFailed || wasCutOff || !isSameBuild(before, after);
}
