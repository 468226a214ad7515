import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { succeeds } from '../outcome.ts';

/** What somebody shares with other apps of the phone. */

interface Rectangle {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Where a tablet shows the list of apps. It stays for later shares. */
let anchor: Rectangle = { left: 0, top: 0, width: 300, height: 300 };

const commands = {
  shareWithOptions({ options }: { options?: { rect?: Rectangle } }) {
    if (options?.rect) anchor = options.rect;
    return phone.sharing.shareWithOptions(options ?? {});
  },
  shareViaEmail({ options }) {
    const { message, subject, toList, ccList, bccList, fileList } = options ?? {};
    const text = [message || 'Message', subject || 'Subject'];
    return phone.sharing.shareViaEmail(...text, toList, ccList, bccList, fileList);
  },
  canShareViaEmail: () => phone.sharing.canShareViaEmail(),
  checkAvailability: ({ scheme }) => succeeds(phone.sharing.findApp(scheme)),
} satisfies Commands<'socialSharing'>;

bridges['SocialSharing'] = {
  commands,
  start() {
    phone.sharing.placeAt(() => [anchor.left, anchor.top, anchor.width, anchor.height].join());
  },
};
