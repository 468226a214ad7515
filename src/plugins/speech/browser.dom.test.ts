import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BrowserApp } from '../../../test/setup/browser-app.ts';

/** Stands in for the browser's recogniser: it hears what the test says. */
class Recognition extends EventTarget {
  static last: Recognition;
  declare isOn: boolean;
  declare isEnding: boolean;
  constructor() {
    super();
    Recognition.last = this;
  }
  start(): void {
    if (this.isOn) throw new DOMException('recognition has already started');
    this.isOn = true;
    setTimeout(() => this.say('start'));
  }
  stop(): void {
    if (!this.isOn || this.isEnding) return;
    this.isEnding = true;
    setTimeout(() => {
      this.isOn = this.isEnding = false;
      this.say('end');
    });
  }
  say(type: string, more: object = {}): void {
    this.dispatchEvent(Object.assign(new Event(type), more));
  }
  hear(transcript: string): void {
    this.say('result', { results: [Object.assign([{ transcript, confidence: 1 }], { isFinal: true })] });
  }
}

/** Stands in for the browser's voice: each text takes a second, and one it can't say. */
class Synthesis extends EventTarget {
  declare voices: object[];
  declare queue: any[];
  declare spoken: any[];
  constructor() {
    super();
    const anna = { name: 'Anna', lang: 'de-DE', voiceURI: 'a', localService: true, default: true };
    Object.assign(this, { voices: [anna], queue: [], spoken: [] });
  }
  get speaking(): boolean {
    return this.queue.length > 0;
  }
  getVoices(): object[] {
    return this.voices;
  }
  speak(utterance: any): void {
    this.queue.push(utterance);
    this.spoken.push([utterance.text, utterance.lang, utterance.rate]);
    setTimeout(() => this.end(utterance, utterance.text === 'x' ? 'synthesis-failed' : undefined), 1000);
  }
  end(utterance: any, error?: string): void {
    if (!this.queue.includes(utterance)) return;
    this.queue.splice(this.queue.indexOf(utterance), 1);
    if (error) utterance.dispatchEvent(Object.assign(new Event('error'), { error }));
  }
  cancel(): void {
    for (const utterance of [...this.queue]) this.end(utterance, 'canceled');
  }
}

vi.stubGlobal('webkitSpeechRecognition', Recognition);
vi.stubGlobal(
  'SpeechSynthesisUtterance',
  class extends EventTarget {
    text: string;
    constructor(text: string) {
      super();
      this.text = text;
    }
  },
);
await import('./browser.ts');

let synthesis: Synthesis;
let app: BrowserApp;
beforeEach(() => {
  vi.useFakeTimers();
  synthesis = new Synthesis();
  vi.stubGlobal('speechSynthesis', synthesis);
  app = new BrowserApp();
});
afterEach(() => void vi.useRealTimers());

/** What has come so far, by the ids of the requests. */
const told = (): unknown[] =>
  app.sent.splice(0).map(({ id, content }) => {
    const { cbId, result, error } = content as any;
    return id === 'onSpeechRecognized' ? 'heard' : [cbId, error ?? result];
  });
const wait = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms);

test('an app hears when its text has been spoken, or that it was not', async () => {
  const speak = (cbId: string, msg: object): void => app.tell('speech', 'speak', { msg }, cbId);
  speak('a', { text: 'Ciao', rate: 0 });
  await wait(900);
  expect(told()).toEqual([]);
  speak('b', { text: 'Hallo', voice: 'Anna', locale: 'it-IT', rate: 1.5 });
  await wait(1200);
  const answers = told();
  expect(answers).toHaveLength(2);
  expect(answers).toEqual(
    expect.arrayContaining([
      ['a', undefined],
      ['b', undefined],
    ]),
  );
  expect(synthesis.spoken).toEqual([
    ['Ciao', 'it-IT', 1],
    ['Hallo', 'de-DE', 1.5],
  ]);
  speak('c', { text: 'x' });
  await wait(1200);
  expect(told()).toEqual([['c', 'synthesis-failed']]);
});

test('the voices are told at once, or when they have come', async () => {
  const { voices } = synthesis;
  app.tell('speech', 'getSupportedLanguages', {}, 'a');
  expect(told()).toEqual([['a', voices]]);
  synthesis.voices = [];
  app.tell('speech', 'getSupportedLanguages', {}, 'b');
  synthesis.voices = voices;
  for (let i = 0; i < 2; i++) synthesis.dispatchEvent(new Event('voiceschanged'));
  expect(told()).toEqual([['b', voices]]);
  synthesis.voices = [];
  app.tell('speech', 'getSupportedLanguages', {}, 'c');
  await wait(2000);
  expect(told()).toEqual([['c', []]]);
});

test('who listens anew ends what was heard before', async () => {
  const listen = (cbId: string, options = {}): void =>
    app.tell('speech', 'startListening', { options }, cbId);
  listen('a');
  await wait();
  Recognition.last.hear('uno');
  listen('b');
  listen('c', { timeOut: 3000, language: 'en-GB' });
  await wait();
  await wait();
  expect(told()).toEqual(['heard', ['b', 'aborted'], ['a', ['uno']]]);
  expect(Recognition.last).toMatchObject({ isOn: true, continuous: true, lang: 'en-GB' });
  await wait(2000);
  Recognition.last.hear('two');
  await wait(2900);
  expect(told()).toEqual(['heard']);
  await wait(200);
  expect(told()).toEqual([['c', ['two']]]);

  listen('d', { continuos: true });
  await wait();
  app.tell('speech', 'stopListening', {}, 'e');
  await wait(10);
  expect(told()).toEqual([
    ['d', undefined],
    ['e', undefined],
  ]);
});
