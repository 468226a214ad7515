import type { UiCommand } from '../../shared/wire/ui-command.ts';
import type { UiEvent } from '../../shared/wire/ui-event.ts';
import type { AppClient, AppMainFrame, Channel } from '../host/app-frame.ts';
import { recorderLoaded, type TestAutoMessage } from '../recorder/messages.ts';

/** The recorder's page with the app in it, and the way from there to the app's session. */

type RecorderWindow = Window & { setProxy(proxy: Channel, name: string): void };
type AppWindow = Window & {
  Client: AppClient & { mainFrame: AppMainFrame; proxy: Channel; initSocket(sid: string, cid: string): void };
};

export interface TestListener {
  /** The page has loaded, maybe not for the first time. */
  loaded?(): void;
  /** From the app's client. */
  events(events: UiEvent[]): void;
  /** From the recorder's buttons. */
  order(event: UiEvent): void;
  /** To the app's client; true when that must not hear of it. */
  command(command: UiCommand): boolean | void;
  /** The app asks or tells something that somebody has to close. */
  popup(text: string): void;
}

/** The recorder's own events; the session only takes them while a test is on. */
const isOrder = ({ id, obj }: UiEvent): boolean =>
  !obj && /^(?:init|play|save|stepForward)TestAuto$|^getTestProperties$|TaggingData$/.test(id);

/** Popups that nobody answers: they go by themselves. */
const passing = new Set(['loading', 'toast']);

interface PopupContent {
  cbId?: string;
  txt?: string;
  options?: { type?: string; title?: string; message?: string };
}

export class TestPage {
  readonly window: RecorderWindow;
  /** Questions that the app asks right now, by the names under which it waits for the answers. An alert has none. */
  readonly questions: (string | undefined)[] = [];
  readonly #channel: Channel;
  readonly #listener: TestListener;
  /** To the session of the page that the app shows: a page that has loaded anew gets another one. */
  #line: { client: AppClient; channel: Channel } | undefined;

  constructor(testmode: 'r' | 'sbs', listener: TestListener) {
    this.#listener = listener;
    this.#channel = { send: (_, events) => this.#receive(events) };
    this.window = window.open(`testautoPreview.html?testmode=${testmode}`) as unknown as RecorderWindow;
    addEventListener('message', ({ source, data }) => {
      if (source !== this.window || data !== recorderLoaded) return;
      this.window.setProxy(this.#channel, 'app');
      listener.loaded?.();
    });
  }

  get app(): AppWindow {
    return this.#channel['app'] as AppWindow;
  }
  /** The page that the app shows now has a session. */
  get isConnected(): boolean {
    return this.#line !== undefined && this.#line.client === this.app.Client;
  }

  tell(content: TestAutoMessage): void {
    this.window.postMessage({ type: 'testAutoMsg', content }, location.origin);
  }

  /** To the session, as the app's client would. A test is on as soon as the session has begun. */
  send(events: UiEvent[]): void {
    if (!this.isConnected) this.#line = { client: this.app.Client, channel: this.#connect(this.app) };
    this.#line!.channel.send(null, events);
    if (events[0]?.id === 'onStart') this.#line!.channel.send(null, [{ id: 'setTestAuto' }]);
  }

  /** A client that was given a channel has opened none of its own. */
  #connect({ Client }: AppWindow): Channel {
    const [sid, cid] = ['sid', 'cid'].map((name) => {
      const { getQueryVariable, getCookie, deleteCookie } = Client.Utils;
      const id: string = getQueryVariable!(name) ?? getCookie!(name);
      deleteCookie!(name); // the next page gets its own
      return id;
    });
    Client.initSocket(sid!, cid!);
    const line = Client.proxy;
    Client.setProxy(this.#channel);
    this.#listen(Client.mainFrame);
    return line;
  }
  #listen(frame: AppMainFrame): void {
    const run = frame['processCommand'] as (command: UiCommand) => void;
    this.questions.length = 0;
    frame['processCommand'] = (command: UiCommand) => {
      this.#noteQuestion(command);
      if (!this.#listener.command(command)) run.call(frame, command);
    };
  }

  #noteQuestion({ obj, id = '', cnt }: UiCommand): void {
    if (obj || !['alert', 'confirm', 'prompt', 'popup'].includes(id)) return;
    const { cbId, txt, options = {} } = (id === 'alert' ? { txt: cnt } : cnt) as PopupContent;
    if (passing.has(options.type ?? '')) return;
    this.questions.push(cbId);
    this.#listener.popup(txt ?? options.message ?? options.title ?? '');
  }
  /** Takes a question off the list when the event answers it; false when it answers none. */
  settle({ id, content }: UiEvent): boolean {
    const place = id === 'popupBoxReturn' ? this.questions.indexOf((content as { cbId?: string }).cbId) : -1;
    if (place >= 0) this.questions.splice(place, 1);
    return place >= 0;
  }

  #receive(events: UiEvent[]): void {
    const ofApp = events.filter((event) => !isOrder(event));
    if (ofApp.length) this.#listener.events(ofApp);
    for (const event of events) if (isOrder(event)) this.#listener.order(event);
  }
}
