import type { UiEvent } from '../../shared/wire/ui-event.ts';
import type { AppClient, Channel } from '../host/app-frame.ts';
import type { TestAutoMessage, TagResult } from '../recorder/messages.ts';

/**
 * A small test runner: it keeps what the app in the recorder's page sends, and sends it again. The last recording stays in
 * the browser.
 */

/** What happened in the app, or the values that were tagged, which come from the session itself. */
type Step = { events: UiEvent[] } | { tags: object[] };

const storage = 'recorded-test';
/** Milliseconds between two steps of a replay. */
const pace = 600;
/** Milliseconds in which the last results have come. */
const settles = 2400;

type RecorderWindow = Window & { setProxy(proxy: Channel, name: string): void };
type AppWindow = Window & {
  Client: AppClient & { proxy: Channel; initSocket(sid: string, cid: string): void };
};

/** The recorder's own events; the session only takes them while a test is on. */
const isOfRecorder = ({ id, obj }: UiEvent): boolean =>
  !obj && /^(?:init|play|save|stepForward)TestAuto$|^getTestProperties$|TaggingData$/.test(id);

export class TestRunner {
  readonly #page: RecorderWindow;
  readonly #replayed: Step[] | undefined;
  readonly #recorded: Step[] = [];
  readonly #channel: Channel;
  #line: Channel | undefined;
  #isPlaying = false;
  #errors = 0;

  constructor(testmode: 'r' | 'sbs') {
    if (testmode === 'sbs') this.#replayed = JSON.parse(localStorage.getItem(storage) ?? '[]') as Step[];
    this.#channel = { send: (_, events) => this.#receive(events) };
    this.#page = window.open(`testautoPreview.html?testmode=${testmode}`) as unknown as RecorderWindow;
    this.#page.addEventListener('load', () => {
      this.#page.setProxy(this.#channel, 'app');
      this.#page.addEventListener('message', ({ data }) => this.#count(data));
      if (this.#replayed) setTimeout(() => this.#tell({ id: 'readyToStart' }), pace);
    });
  }

  /** To the session, as the app's client would. A test is on as soon as the session has begun. */
  #forward(events: UiEvent[]): void {
    this.#line ??= this.#connect(this.#channel['app'] as AppWindow);
    const begins = events[0]?.id === 'onStart';
    this.#line.send(null, begins ? [...events, { id: 'setTestAuto' }] : events);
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
    return line;
  }
  #tell(content: TestAutoMessage): void {
    this.#page.postMessage({ type: 'testAutoMsg', content }, location.origin);
  }
  #count(message: { content?: { id?: string; taggingData?: TagResult[] } }): void {
    if (message.content?.id === 'taggingDataResults')
      this.#errors += message.content.taggingData!.filter(({ error }) => error).length;
  }

  #receive(events: UiEvent[]): void {
    const own = events.filter(isOfRecorder);
    const ofApp = events.filter((event) => !isOfRecorder(event));
    if (ofApp.length && !this.#replayed) this.#recorded.push({ events: ofApp });
    if (ofApp.length) this.#forward(ofApp);
    for (const event of own) this.#obey(event);
  }

  #obey(event: UiEvent): void {
    const { id, content } = event as { id: string; content: any };
    if (id === 'initTestAuto' || id === 'playTestAuto') {
      const wasPlaying = this.#isPlaying;
      this.#isPlaying = id === 'initTestAuto' || content.play;
      if (this.#replayed && this.#isPlaying && !wasPlaying) this.#play();
    } else if (id === 'stepForwardTestAuto') this.#step();
    else if (id === 'saveTaggingData') this.#recorded.push({ tags: content });
    else if (id === 'saveTestAuto') localStorage.setItem(storage, JSON.stringify(this.#recorded));
    else this.#forward([event]);
  }

  // ---- The replay ----

  #next = 0;
  #timer: number | undefined;

  #play(): void {
    clearTimeout(this.#timer);
    const isOver = this.#next > this.#replayed!.length;
    if (!this.#isPlaying || isOver) return;
    this.#step();
    this.#timer = window.setTimeout(() => this.#play(), pace);
  }

  /** The one after the last ends the test, once the session has told all results. */
  #step(): void {
    const steps = this.#replayed ?? [];
    const step = steps[this.#next++];
    if (!step) {
      const isEnd = this.#next === steps.length + 1;
      if (isEnd)
        setTimeout(() => this.#tell({ id: 'endTest', tagErrors: [{ occurr: this.#errors }] }), settles);
      return;
    }
    this.#tell({ id: 'updateReqNumber', reqIndex: this.#next, reqTotal: steps.length });
    if ('tags' in step) this.#forward([{ id: 'calculateTagResults', content: step.tags }]);
    else this.#forward(step.events.map((event) => this.#answered(event)));
  }

  /** The answer to a popup goes to the one that is open now. */
  #answered(event: UiEvent): UiEvent {
    if (event.id !== 'popupBoxReturn') return event;
    const { document } = this.#channel['app'] as AppWindow;
    const { cbId } = [...document.querySelectorAll<any>('ion-backdrop')].findLast((one) => one.cbId) ?? {};
    return { ...event, content: { ...(event.content as object), cbId } } as UiEvent;
  }
}
