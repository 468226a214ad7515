import { isRecord } from '../../shared/record.ts';

/**
 * Whether a message with these topics is for a session with those. A topic is "*", a single value, a list of topics, or an
 * object whose members are topics.
 */
export function topicsMatches(sender: unknown, receiver: unknown): boolean {
  if (sender === '*' || receiver === '*') return true;
  if (Array.isArray(sender)) return sender.some((topic) => topicsMatches(topic, receiver));
  if (Array.isArray(receiver)) return receiver.some((topic) => topicsMatches(sender, topic));
  if (!isRecord(sender)) return !isRecord(receiver) && sender === receiver;
  return (
    isRecord(receiver) &&
    Object.keys(sender).every(
      (name) => Object.hasOwn(receiver, name) && topicsMatches(sender[name], receiver[name]),
    )
  );
}
