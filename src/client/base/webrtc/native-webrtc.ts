import { findElemPos } from '../../runtime/lookups.ts';
import { Client } from '../../runtime/namespace.ts';
import { listen } from '../../runtime/element/owned.ts';
import { shellAreas } from './local-picture.ts';
import type { PeerOptions } from './settings.ts';
import type { WebRTC } from './webrtc.ts';

/** Old phones can't call from a page: there the shell does it, and fills the places that the widget keeps free. */

interface Platform {
  operatingSystem: string;
  operatingSystemVersion: string;
  browserName: string;
  browserVersion: string | number;
}

/** Versions that nobody knows count as new. */
export const needsShell = (device: Platform): boolean =>
  device.operatingSystem === 'ios'
    ? Number.parseInt(device.operatingSystemVersion) < 11
    : device.browserName === 'Safari' && Number.parseInt(String(device.browserVersion)) < 11;

interface Answer {
  destination?: string;
  source?: string;
  obj?: string;
  id?: string;
  content?: unknown;
}

/** What the shell may tell, and what the widget does with it. */
const answers: Record<string, (widget: WebRTC, content: unknown) => void> = {
  onStartCallCB: (widget) => widget.tell('onStartCall', {}),
  onEndCallCB: (widget) => widget.tell('onEndCall', {}),
  onErrorCB: (widget, content) => widget.tell('onError', content),
  onPeerOpenCB: (widget, id) => widget.onPeerOpen(String(id)),
  onPeerCallCB: (widget) => widget.tell('onIncomingCall', {}),
  onPeerErrorCB: (widget, error) => widget.tell('onError', (error as { type?: unknown } | undefined)?.type),
};

/** The page's share of a call that the shell has. */
export class NativeWebRTC {
  readonly id = 'device-webrtc';
  private readonly webrtc: WebRTC;

  constructor(webrtc: WebRTC) {
    this.webrtc = webrtc;
    listen(webrtc, window, 'message', (event) => this.processMessage(event));
  }

  /** Nobody but the shell gets to know the relay's credentials. */
  private post(id: string, cnt: unknown): void {
    const { device } = Client.mainFrame;
    if (device.hasNativeShell()) device.shell.postMessage({ obj: this.id, id, cnt }, shellOrigin());
  }

  processMessage({ data, source }: MessageEvent<Answer | undefined>): void {
    if (source !== (Client.mainFrame.device.shell as unknown)) return;
    const { destination, source: sender, obj, id = '', content } = data ?? {};
    if (destination !== 'rtc' || sender !== 'shell' || obj !== this.id) return;
    if (Object.hasOwn(answers, id)) answers[id]!(this.webrtc, content);
  }

  init(options: PeerOptions): void {
    this.post('init', { options });
  }
  set(change: Record<string, unknown>): void {
    this.post('set', change);
  }
  attachEvents(names: string[]): void {
    this.post('attachEvents', names);
  }
  updateDOM(): void {
    const { domObj, place } = this.webrtc;
    const { display, visibility, opacity } = domObj.style;
    const bound = shellAreas(findElemPos(domObj), place);
    this.post('updateDOM', { bound, display, visibility, opacity });
  }
  startCall(): void {
    this.post('startCall', {});
  }
  endCall(): void {
    this.post('endCall', {});
  }
  close(): void {
    this.post('close', {});
  }
}
Client['NativeWebRTC'] = NativeWebRTC;

/** A shell that runs from files has no origin that could be named. */
function shellOrigin(): string {
  const [above] = window.parent === window ? [location.origin] : (location.ancestorOrigins ?? []);
  return above?.startsWith('http') ? above : '*';
}
