import { getURLParam } from '../host/address.ts';
import type { AppFrame } from '../host/app-frame.ts';
import { devices, indexOf, viewportOf } from '../host/devices.ts';

/** Shows the app as the chosen device, and tells it which one that is. */

const resolutions = devices(576);
const cookie = 'previewDevice';

/** The pages of one app share their choice. */
const cookiePath = (): string => /^\/[^/]*(?=\/)/.exec(location.pathname)?.[0] || '/';

export class DeviceHandler {
  readonly #frame: AppFrame;
  readonly #buttons: HTMLButtonElement[];
  readonly #case = document.getElementById('simulator-device')!;

  constructor(frame: AppFrame) {
    this.#frame = frame;
    this.#buttons = [...document.querySelectorAll<HTMLButtonElement>('#preview-actions-select .btn')];
  }

  /** The device's size in the page; a desktop has none. */
  get selected(): (typeof resolutions)[number] {
    return resolutions[this.getSelectedDevice()]!;
  }
  getSelectedDevice(): number {
    return Math.max(
      this.#buttons.findIndex(({ classList }) => classList.contains('selected')),
      0,
    );
  }

  setDevice(index: number): void {
    const device = resolutions[index]!;
    for (const [at, button] of this.#buttons.entries()) {
      button.classList.toggle('selected', at === index);
      button.ariaPressed = String(at === index);
    }
    this.#case.className = `simulator-device simulator-${device.type}`;
    this.#frame.show(device);
    if (device.height) this.#bringIntoView(device.height);
  }
  #bringIntoView(height: number): void {
    const area = this.#case.parentElement!;
    const over = area.scrollHeight - area.clientHeight;
    if (over > 0) area.scrollTop = height > area.clientHeight ? this.#frame.node.offsetTop - 10 : over / 2;
  }

  /** By its type, as the app names it. */
  showType(type: string): void {
    this.setDevice(indexOf(resolutions, type === 'none' ? 'desktop' : type));
  }

  /** The user's choice: the app hears of it, and the next preview begins with it. */
  clickDevice(index: number): void {
    this.setDevice(index);
    this.sendDeviceToApp(index);
    const options = { exdays: 999, path: cookiePath() };
    this.#frame.mainFrame?.setCookie({ name: cookie, value: index, options });
  }

  sendDeviceToApp(index: number): void {
    const device = this.#frame.mainFrame?.device;
    if (!device) return;
    const viewport = viewportOf(resolutions[index]!);
    Object.assign(device.viewportParams, viewport);
    device.sendViewport(viewport.devicetype, viewport.orientation, viewport.devicetype !== 'none');
  }

  /** The page's address names the first device, or the last preview's choice is taken. */
  start(): void {
    this.#frame.ready(() => {
      const asked = getURLParam('device');
      let index = indexOf(resolutions, asked);
      if (asked) {
        console.log(`load: read ${asked} from URL param 'device'`);
        if (resolutions[index]!.type === asked) console.log(`load: find selected device ( ${asked} )`);
      } else {
        const kept = Number(this.#frame.client!.Utils['getCookie']!(cookie));
        if (kept in resolutions) index = kept;
      }
      console.log(`load: starting device nr ${index}`);
      this.setDevice(index);
    });
  }

  restrictUI(disable: boolean): void {
    for (const button of this.#buttons) button.disabled = disable;
  }
}
