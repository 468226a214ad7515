import type { PushMessage } from '../../device/cloud.ts';

/** A push message in the forms of the phones' push services. */

/** Android: texts by name, which the app's phone side reads. */
export function androidData({ body, alert, ...fields }: PushMessage): Record<string, string> {
  const data = { ...fields, message: alert ?? body ?? fields['message'] };
  return Object.fromEntries(
    Object.entries(data).flatMap(([name, value]) =>
      value === undefined ? [] : [[name, typeof value === 'string' ? value : JSON.stringify(value)]],
    ),
  );
}

/** iOS: what the phone shows by itself, and the payload for the app. A title needs a text to stand above. */
export function iosNotification({ title, payload, ...fields }: PushMessage): object {
  let alert: unknown;
  const aps: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(fields)) {
    if (['alert', 'body', 'message'].includes(name)) alert = value;
    else aps[name] = value;
  }
  if (title && typeof alert === 'string') alert = { title, body: alert };
  return { aps: { alert, ...aps }, payload };
}
