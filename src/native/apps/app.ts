import type { ShellMessage } from '../../shared/bridge/message.ts';
import type { HostedApp } from '../../shared/bridge/phone.ts';
import { processRequest } from '../plugins/manager.ts';
import { state } from '../state.ts';
import { sendMessage } from './channel.ts';
import { createFs, type Installed } from './install.ts';
import { buildOf, mustInstall, type Build } from './install-decision.ts';
import { emptyRecord, type AppConfig, type AppRecord } from './record.ts';
import { start, stop, type AppRun } from './run.ts';
import { runInstall } from './update.ts';

/** The package that is on its way. */
export type Installing =
  | { at: 'rest' }
  | { at: 'work'; next: Build }
  | { at: 'failed'; next: Build; error: string };

/** Whoever keeps the list of apps. */
interface Owner {
  /** Stores the list. */
  save(): void;
  /** Shows the app as it is now. */
  redraw(app: AppDef): void;
}

/** One app that the launcher hosts. */
export class AppDef implements HostedApp {
  readonly name: string;
  /** Of packages it tells of the one that the app has started with last. */
  record: AppRecord = emptyRecord;
  /** The package that its next start takes. */
  waiting?: Installed | undefined;
  installing: Installing = { at: 'rest' };
  /** Ends with the last installation, however that went. */
  lastInstall = Promise.resolve();
  run: AppRun = { at: 'off' };
  /** Its session, as it has told with its first screen. */
  sid?: string | undefined;
  /** Somebody has come to it by a custom address or a notification. */
  isCalled = false;
  /** What has not reached it yet. */
  startParams?: Record<string, string | undefined> | undefined;
  ide = false;
  mode?: AppConfig['mode'];
  readonly owner: Owner;

  constructor(config: AppConfig, isStored: boolean, owner: Owner) {
    this.name = config.name;
    this.owner = owner;
    this.change(config, isStored);
  }

  get root(): boolean {
    return this.record.root;
  }
  get isOnline(): boolean {
    return this.record.online && this.mode !== 'offline';
  }
  get url(): string {
    return this.record.url;
  }
  get isShipped(): boolean {
    return this.record.root && !this.record.dir;
  }

  /** Takes what a list says of the app, and installs another build if it names one. */
  change({ ide, mode, ...fields }: AppConfig, isStored = false): void {
    const before = this.record;
    const after = { ...before, ...fields } as AppRecord;
    this.ide ||= ide === true;
    this.mode = mode ?? this.mode;
    const { waiting } = this;
    const { at } = this.installing;
    const newest = { ...before, ...waiting };
    const isWanted = at !== 'work' && mustInstall(newest, after, { isStored, hasFailed: at === 'failed' });
    // Until the app starts with another package, the record tells of the one before.
    const goesOn = isWanted || at === 'work' || waiting;
    this.record = goesOn ? { ...after, ...buildOf(before), installing: false } : after;
    if (isWanted) this.lastInstall = runInstall(this, buildOf(after));
  }

  /** The entry in the stored list; nothing for apps that don't belong there. */
  getConfig(): AppRecord | undefined {
    const { record, installing, waiting } = this;
    if (this.ide || (record.root && (!record.url || record.url === 'root'))) return undefined;
    // An app that has never been installed is, at the next start.
    if (installing.at === 'work' && !record.installed)
      return { ...record, ...installing.next, installing: true };
    return { ...record, ...waiting };
  }

  /** It starts in the launcher's own page, which only an iPhone's older web view needs. */
  isInPlace(): boolean {
    return this.record.inplace && state.UIWebView;
  }
  isLoading(): boolean {
    return this.run.at === 'starting';
  }

  start(params?: AppDef['startParams']): void {
    start(this, params);
  }
  stop(): void {
    stop(this, false);
  }

  sendMessage(message: ShellMessage): void {
    sendMessage(this, message);
  }
  setProp(properties: Record<string, unknown>, client = false): void {
    const message = { obj: 'device-ui', id: 'setProp', content: properties };
    if (client) return this.sendMessage({ ...message, client });
    this.sendMessage(message);
    this.sendMessage({ ...message, id: 'onChange' });
  }
  /** Tells the app of the launcher's parameters, and leaves them where it reads them at its next start. */
  updateParams(params: Record<string, unknown>): void {
    for (const [par, value] of Object.entries(params)) {
      this.sendMessage({ id: 'handleChangedAppParamOffline', content: { par, new: value } });
    }
    const cookie = { name: 'app_params', value: JSON.stringify(params), exdays: 10_000 };
    processRequest(this, { obj: 'device-lscookies', id: 'setCookie', cnt: cookie });
  }

  createFs(): Promise<void> {
    return createFs(this.name);
  }
}
