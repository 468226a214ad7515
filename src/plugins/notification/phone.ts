import { bridges, launcher, type Command, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import type { NotificationCommand, PushRegistration } from '../../web/phone/common-services.ts';
import { dialogCommands } from './dialogs.ts';
import { watchForSilence } from './silence.ts';

/** What phones show while nobody looks at the app: its own notifications, those that its server pushes, and the badge. */

/** That of the last app that has registered; the phone knows one at a time. */
let registration: PushRegistration | undefined;

/** What servers know phones by: they push in a different way to each kind. */
const tokenPrefix: Record<string, string> = { Android: 'gcm-', iOS: 'apn-' };

/** How long an app may take to work on a push, in milliseconds. */
const pushTime = 20_000;

const tellPhone =
  (command: NotificationCommand): Command =>
  ({ notification }) =>
    phone.notifications?.run(command, notification);

const commands = {
  ...dialogCommands,
  beep: ({ number }) => phone.dialogs.beep(number),
  schedule: tellPhone('schedule'),
  update: tellPhone('update'),
  clear: tellPhone('clear'),
  clearAll: tellPhone('clearAll'),
  cancel: tellPhone('cancel'),
  cancelAll: tellPhone('cancelAll'),
  hasPermission: async () => (await phone.notifications?.hasPermission()) ?? false,

  register: async ({ senderID }: { senderID?: unknown }, request) => {
    const { push } = phone;
    if (!push) throw new Error('push notification not available');
    let stopWatching = (): void => {};
    const token = new Promise((resolve, reject) => {
      stopWatching = watchForSilence((reason) => reject(new Error(reason)));
      const own = push.register(String(senderID ?? launcher.config.pushSenderID ?? ''), {
        onRegistration: (id) => resolve((tokenPrefix[phone.device.read().platform] ?? '') + id),
        onPush(message) {
          request.sendEvent('Click', message);
          const { notId } = message.additionalData ?? {};
          if (notId !== undefined) setTimeout(() => own.finish(notId), pushTime);
        },
        onError: ({ message }) => reject(new Error(message || 'error')),
      });
      registration = own;
    });
    return token.finally(stopWatching);
  },
  setBadge: ({ count }) => registration?.setBadge(count),
  async getBadge() {
    if (!registration) throw new Error('push notification not registered');
    return registration.getBadge().catch(() => {
      throw new Error('error');
    });
  },
} satisfies Omit<Commands<'notification'>, 'getMaxActions'>;

bridges['Notification'] = {
  commands,
  start() {
    // The phone does not tell which app has made a notification.
    for (const [event, id] of [
      ['click', 'onClick'],
      ['trigger', 'onTrigger'],
    ] as const) {
      phone.notifications?.on(event, (notification, state) =>
        launcher.sendMessage({ obj: 'device-notification', id, content: { ...notification, state } }),
      );
    }
  },
};
