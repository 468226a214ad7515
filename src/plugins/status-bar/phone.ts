import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';

const commands = {
  show: () => phone.statusBar.show(),
  hide: () => phone.statusBar.hide(),
  setBackgroundColor: ({ color }) => phone.statusBar.setBackgroundColor(String(color)),
  overlaysWebView: ({ status }) => phone.statusBar.overlaysWebView(status),
} satisfies Commands<'statusBar'>;
bridges['StatusBar'] = { commands };
