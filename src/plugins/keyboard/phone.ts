import { bridges, launcher, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { isIPhone } from '../../web/phone/platform.ts';

/** Tells the clients of all apps how much of the screen the keyboard takes. */

/** Milliseconds in which an iPhone shows the keyboard again when the focus has moved on to another field. */
const bounce = 50;
let hiding: number | undefined;

const tell = (properties: object): void => launcher.onDeviceChange({ ...properties }, true);

function onShow(keyboardHeight: number): void {
  clearTimeout(hiding);
  tell({ keyboard: true, keyboardHeight });
}
function onHide(): void {
  clearTimeout(hiding);
  if (isIPhone()) hiding = window.setTimeout(() => tell({ keyboard: false }), bounce);
  else tell({ keyboard: false });
}

const commands = {
  hide: () => phone.keyboard.hide(),
  hideViewAccessoryBar: ({ hide }) => phone.keyboard.hideAccessoryBar(hide),
  disableScroll: ({ disable }) => phone.keyboard.disableScroll(disable),
  copy: ({ text }) => phone.clipboard.copy(String(text ?? '')),
  paste: () => phone.clipboard.paste(),
} satisfies Commands<'keyboard'>;

bridges['Keyboard'] = {
  commands,
  start() {
    if (launcher.config.theme.HideKeyboardFormAccessoryBar) phone.keyboard.hideAccessoryBar(true);
    phone.keyboard.watch(onShow, onHide);
  },
  stopApp() {
    phone.keyboard.hide();
    phone.keyboard.disableScroll(false);
  },
};
