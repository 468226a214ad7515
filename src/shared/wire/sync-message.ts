import { isRecord } from '../record.ts';

/**
 * What sessions of one app tell each other, on the phone and on the cloud. A message that may live on (`ttl`) is stored
 * before it leaves, and reaches also those who were away; any other is gone when it has been delivered.
 */
export interface SyncMessage {
  /** `senderId` of the channel that the message comes from. */
  sender?: string | undefined;
  /** Tells a message that comes twice. */
  uid?: string | undefined;
  device?: string | undefined;
  /** The plugin that it is for; without one it is for the app. */
  class?: string | undefined;
  /** Seconds. */
  ttl?: number | undefined;
  /** Who gets it: see `topicsMatches`. */
  topics?: unknown;
  body?: unknown;
  /** Its row in its plugin's store. */
  id?: number | undefined;
  ts?: Date | null | undefined;
  /** The cloud has to say that it has the message. */
  ack?: boolean;
  /** What kind of message of its plugin it is. */
  type?: string;
  /** Set on arrival from the other end of the link; on the cloud it keeps the message from going back. */
  fromProxy?: boolean;
  /** Set on arrival when both ends live in one process. */
  febe?: boolean;
  /** Plugins add their own. */
  [more: string]: unknown;
}

const texts = ['sender', 'uid', 'device', 'class', 'type'] as const;

/** Reads a message from outside. Where it came from is for the receiver to say, not for the message. */
export function readSyncMessage(value: unknown): SyncMessage | undefined {
  if (!isRecord(value)) return undefined;
  const { ttl, id, ts, fromProxy: _, febe: __, ...message } = value;
  if (texts.some((name) => message[name] !== undefined && typeof message[name] !== 'string'))
    return undefined;
  const time = typeof ts === 'string' || typeof ts === 'number' ? new Date(ts) : undefined;
  return {
    ...message,
    ack: message['ack'] === true,
    ...(typeof ttl === 'number' && ttl > 0 && Number.isFinite(ttl) && { ttl }),
    ...(Number.isSafeInteger(id) && { id: id as number }),
    ...(time && !Number.isNaN(time.getTime()) && { ts: time }),
  };
}
