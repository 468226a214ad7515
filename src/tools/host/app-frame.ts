import type { UiEvent } from '../../shared/wire/ui-event.ts';
import type { DeviceSize } from './devices.ts';

/**
 * The frame in which a page shows the app. Both are of one origin, so the page calls the app's client directly, as soon as
 * that is there.
 */

/** What the pages use of the app's client; its classes are others than theirs. */
export interface AppClient {
  mainFrame?: AppMainFrame;
  eleMap: Record<string, any>;
  skipStart?: boolean;
  setProxy(proxy: Channel): void;
  isOffline(): boolean;
  Utils: Record<string, (...values: any[]) => any>;
  [name: string]: unknown;
}
export interface AppMainFrame {
  sendEvents(events: UiEvent[]): void;
  start(): void;
  setCookie(cookie: object): void;
  device?: {
    viewportParams: Record<string, string>;
    sendViewport(devicetype: string, orientation: string, isMobile?: boolean): void;
  };
  [name: string]: any;
}

/** Carries the app's events to the design environment, which finds the frame's window in it under a name of its own. */
export interface Channel {
  send(sender: unknown, events: UiEvent[]): void;
  [name: string]: unknown;
}

const again = 200;

export class AppFrame {
  readonly node: HTMLIFrameElement;
  #channel: { proxy: Channel; name: string } | undefined;
  #loaded = false;

  constructor(node: HTMLIFrameElement) {
    this.node = node;
  }

  get window(): Window | undefined {
    return this.node.contentWindow ?? undefined;
  }
  get client(): AppClient | undefined {
    return (this.window as { Client?: AppClient } | undefined)?.Client;
  }
  get mainFrame(): AppMainFrame | undefined {
    return this.client?.mainFrame;
  }

  /** Both sides of the app run in its page. */
  get isOffline(): boolean {
    return this.client?.isOffline() ?? false;
  }

  /** Runs the code once the app's client has started. */
  ready(code: (frame: AppMainFrame) => void): void {
    const { mainFrame } = this;
    if (mainFrame) code(mainFrame);
    else setTimeout(() => this.ready(code), again);
  }

  /** Lets the app show the marks that the page sets on its elements. */
  loadMarks(): void {
    const { document } = this.window!;
    if (document.getElementById('tool-marks')) return;
    const address = new URL('marks.css', document.baseURI).href;
    const link = Object.assign(document.createElement('link'), { id: 'tool-marks', rel: 'stylesheet' });
    link.href = address;
    document.head.append(link);
  }

  show({ width, height }: DeviceSize): void {
    const { style } = this.node;
    style.width = width ? `${width}px` : '100%';
    style.height = height ? `${height}px` : '100%';
  }

  // ---- The channel of the design environment comes before or after the app ----

  setProxy(proxy: Channel, name: string): void {
    this.#channel = { proxy, name };
    if (this.#loaded) this.#handOver();
  }
  /** Each time when the frame has loaded. */
  loaded(): void {
    this.#loaded = true;
    this.#handOver();
  }
  #handOver(): void {
    const { client } = this;
    if (!this.#channel || !client) return;
    client.setProxy(this.#channel.proxy);
    this.#channel.proxy[this.#channel.name] = this.window;
  }
}
