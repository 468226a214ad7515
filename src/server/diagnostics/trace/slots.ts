import { utf8 } from '../../../shared/bytes.ts';

/** The index of traced sessions: a file of records of one size, so that each can be written again in its place. */

export const slotSize = 512;

export interface SessionRecord {
  sessionID: string;
  buildVersion: string | undefined;
  start: Date | string | undefined;
  updated: Date | string;
  sessionName?: string;
  exceptions?: number;
  warnings?: number;
  dttFile?: true;
  end?: Date | string;
}

/** The bytes of a record's slot. A name that is too long for it loses its end. */
export function slotOf(record: SessionRecord): Uint8Array {
  let text = utf8(JSON.stringify(record));
  for (let { sessionName = '' } = record; text.length > slotSize;) {
    if (!sessionName) throw new Error(`The record of session ${record.sessionID} is too long`);
    const surplus = Math.ceil((text.length - slotSize) / 6); // a character may take six bytes
    sessionName = sessionName.slice(0, -surplus);
    text = utf8(JSON.stringify({ ...record, sessionName }));
  }
  const slot = new Uint8Array(slotSize);
  slot.set(text);
  return slot;
}

const decoder = new TextDecoder();

/** The record of a slot; nothing for an empty one and for one that can't be read. */
export function recordIn(slot: Uint8Array): Partial<SessionRecord> | undefined {
  const text = decoder.decode(slot).replaceAll('\0', '');
  try {
    const record = JSON.parse(text) as unknown;
    return typeof record === 'object' && record ? record : undefined;
  } catch {
    return undefined;
  }
}

/** A session that began before that time, or nobody knows when, has had its time in the index. */
export const isOld = (record: Partial<SessionRecord> | undefined, before: Date): boolean =>
  !record?.start || !(new Date(record.start) >= before);
