import { appContainer, Client, isOffline } from '../namespace.ts';
import type { Device } from './device.ts';

/** The device type and orientation that the server, a preview page or the phone itself sets, and what is measured. */

export interface Viewport {
  devicetype?: string;
  orientation?: string;
}

type Orientation = 'vertical' | 'horizontal';

/** The page that shows an app in the frame of a chosen device. */
export const previewPage = '/preview.html';

/** The window that shows this page in a frame. */
export const outerWindow = (): Window | undefined => (window.parent === window ? undefined : window.parent);

export function isInPreview(): boolean {
  try {
    return (outerWindow()?.location.pathname.indexOf(previewPage) ?? -1) > 0;
  } catch {
    return false; // a page of another site, as the launcher of a phone
  }
}

const tellOuterPage = (text: string): void => outerWindow()?.postMessage(text, '*');

/** The shell's touch handler, which shares the page with an app started in place. */
interface TouchHandler {
  init(container: HTMLElement): void;
}

/** The server's word on the viewport. A phone answers the first with its own and reports every turn from then on. */
export function setViewport(
  device: Device,
  devicetype?: string | null,
  orientation?: string | null,
  origin?: string,
  physical?: boolean,
): void {
  if (origin === Client.id) return; // it echoes what this client has reported
  const type = devicetype && devicetype !== 'none' ? devicetype : 'desktop';
  appContainer().style.visibility = '';
  if (device.isMobile && !device.emulatorsAck) {
    device.emulatorsAck = true;
    const { TH: touchHandler } = window as unknown as { TH?: TouchHandler };
    if (device.operatingSystem === 'ios') touchHandler?.init(appContainer());
    device.changeOrientation();
    const { signal } = device.frame.life;
    window.addEventListener('orientationchange', () => device.changeOrientation(), { signal });
    return;
  }
  const { viewportParams } = device;
  viewportParams.devicetype = type;
  if (orientation) viewportParams.orientation = orientation;
  if (origin !== 'server' || physical) {
    const { orientation: turned } = viewportParams;
    tellOuterPage(`changedevice:${type === 'desktop' || !turned ? type : `${type}-${turned}`}`);
    if (physical) tellOuterPage('blockui');
  } else if (devicetype === 'none') tellOuterPage('getSelectedDevice');
}

/** Reports the viewport; the preview page calls it too, with its choice of a phone or not. */
export function sendViewport(
  device: Device,
  devicetype?: string,
  orientation?: string,
  isMobile?: boolean,
): void {
  const { frame } = device;
  if (frame.isEditing()) return;
  const content = { devicetype, orientation, origin: Client.id, physical: device.isMobile };
  frame.sendEvents([{ id: 'onChangeViewport', content }]);
  if (isMobile === undefined) return;
  const first = device.isMobilePreview === undefined;
  device.isMobilePreview = isMobile;
  if (!first) return;
  const properties = { _isMobile: isMobile, isPreview: true };
  frame.sendEvents([{ id: 'onSetDeviceProperties', content: { properties } }]);
}

export function physicalOrientation(): Orientation {
  const angle = (window.orientation as number | undefined) ?? screen.orientation?.angle ?? 0;
  return Math.abs(angle) === 90 || angle === 270 ? 'horizontal' : 'vertical';
}

export const windowOrientation = (): Orientation =>
  matchMedia('(orientation: landscape)').matches ? 'horizontal' : 'vertical';

/** Measures anew after a change of the window's size, and tells the server. */
export function updateProp(device: Device, physical?: boolean): void {
  const container = document.getElementById('app-ui');
  if (!container) return;
  if (device.operatingSystem === 'ios') container.classList.add('platform-ios', 'ios');
  if (device.operatingSystem === 'android') container.classList.add('platform-android', 'md');
  const { devicetype } = device.viewportParams;
  clearTimeout(device.measuring);
  if (!physical && devicetype && devicetype !== 'none' && !device.isMobile) {
    measure(device, container, false);
    return;
  }
  // The layout of a page that holds both sides needs a moment to settle.
  const delay = isOffline() ? 100 : 0;
  device.measuring = window.setTimeout(() => measure(device, container, true), delay);
}

function measure(device: Device, container: HTMLElement, physical: boolean): void {
  const { clientWidth, clientHeight } = container;
  Object.assign(device, { clientWidth, clientHeight });
  const chosen = device.viewportParams.orientation as Orientation | undefined;
  if (device.isMobile || chosen) {
    device.deviceOrientation = physical || !chosen ? device.getPhDevOrientation() : chosen;
    measureScreen(device, physical ? screen : { width: clientWidth, height: clientHeight });
  } else device.deviceOrientation = windowOrientation(); // a desktop's screen is not turned, and keeps its size
  if (Client.clientType === 'guest') return;
  const properties = device.getProp();
  device.frame.sendEvents([{ id: 'onSetDeviceProperties', content: { properties } }]);
}

/** Once only: a screen does not change its size. */
function measureScreen(device: Device, { width, height }: { width: number; height: number }): void {
  if (device.screenSizeAdjusted) return;
  device.screenSizeAdjusted = true;
  const upright = device.deviceOrientation === 'vertical';
  device.screenWidth = upright ? width : height;
  device.screenHeight = upright ? height : width;
}
