import type { ShellMessage } from '../../src/shared/bridge/message.ts';
import { launcher, type HostedApp } from '../../src/shared/bridge/phone.ts';
import { processRequest, stopApp } from '../../src/native/plugins/manager.ts';

interface Answer {
  result?: any;
  error?: unknown;
}

/** An app in a launcher, for tests of bridges: it asks as apps do, and keeps what it is told. */
export class PhoneApp implements HostedApp {
  readonly name: string;
  root = false;
  isOnline = false;
  isShipped = false;
  url = 'http://club.test/club/';
  sid?: string;
  /** All messages since the start. */
  readonly sent: ShellMessage[] = [];
  private readonly waiting = new Map<string, (answer: Answer) => void>();

  constructor(name = 'Club') {
    this.name = name;
  }

  /** Asks a plugin, by its key, and gives the answer. */
  ask(plugin: string, method: string, params?: unknown): Promise<Answer> {
    const cbId = `cb${this.waiting.size}`;
    return new Promise((resolve) => {
      this.waiting.set(cbId, resolve);
      processRequest(this, { obj: `device-${plugin}`, id: method, cnt: params, cbId });
    });
  }
  /** Asks without waiting for an answer. */
  tell(plugin: string, method: string, params?: unknown): void {
    processRequest(this, { obj: `device-${plugin}`, id: method, cnt: params });
  }
  stop(): void {
    stopApp(this);
  }

  sendMessage(message: ShellMessage): void {
    const copy = structuredClone(message); // a window would copy it, too
    this.sent.push(copy);
    const { cbId, ...answer } = (copy.content ?? {}) as Answer & { cbId?: string };
    if (cbId) this.waiting.get(cbId)?.(answer);
  }
  setProp(properties: Record<string, unknown>, client = false): void {
    this.sendMessage({ obj: 'device-ui', id: 'setProp', content: properties, ...(client && { client }) });
  }
  async createFs(): Promise<void> {}
}

/** The launcher that bridges see, with these apps. */
export function lendLauncher(...apps: PhoneApp[]): void {
  Object.assign(launcher, {
    config: { launcherID: 'id', launcherName: 'CVR', UIWebView: false, theme: {} },
    UIWebView: false,
    appNames: () => apps.map(({ name }) => name),
    setOffline() {},
    onDeviceChange: (properties, client) => apps.forEach((app) => app.setProp(properties, client)),
    sendMessage: (message) => apps.forEach((app) => app.sendMessage(message)),
    disableBackButton() {},
  } satisfies typeof launcher);
}
