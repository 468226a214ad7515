import fs from 'node:fs/promises';
import { settled, type Waiting } from '../../shared/coroutine.ts';
import { log } from '../../server/core/process/log.ts';
import type { Session } from '../../server/core/session/session.ts';
import { placeOf } from './unnamed-photos.ts';

/** Bytes that the app leaves free on the disk, where the club's data may lie, too: whoever has many accounts can fill it. */
const reserve = 2 ** 30;

/** Whether the disk holds no more of what anybody may send in any amount; the log then names what was refused. */
export function* isDiskFull(app: Session, refusing: string): Waiting<boolean> {
  const { bavail, bsize } = yield* settled(fs.statfs(yield* placeOf(app, 'uploaded')));
  if (bavail * bsize >= reserve) return false;
  log('ERROR', `${refusing} was refused, since the disk is almost full`, 'ClubSession');
  return true;
}
