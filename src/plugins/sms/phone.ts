import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { isIPhone } from '../../web/phone/platform.ts';
import { eitherWay } from '../outcome.ts';

/** Text messages. All answers are results: whoever asks tells a failure by its value. */

/** Sends at once, without the phone's own app for messages. */
const directly = { replaceLineBreaks: true, android: { intent: '' } };

const commands = {
  send: ({ number, message, options }) =>
    eitherWay(phone.sms.send(number ?? '', message ?? '', options ?? directly).then(() => 'ok')),
  /** An iPhone shows each message to its owner before it sends it. */
  hasPermission: async () => isIPhone() || eitherWay(phone.sms.hasPermission()),
} satisfies Commands<'sms'>;
bridges['Sms'] = { commands };
