import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { breathe, run, type Waiting } from '../src/shared/coroutine.ts';
import type { FromApp } from '../src/shared/wire/parent-message.ts';
import { setHost } from '../src/server/core/host.ts';
import { publish } from '../src/server/core/namespace.ts';
import { handleMessage } from '../src/server/core/process/start.ts';
import { state } from '../src/server/core/process/state.ts';
import { Session, setSessionClass } from '../src/server/core/session/session.ts';
import type { Definition } from '../src/server/core/ui/definition.ts';
import { Observer } from '../src/server/core/ui/observe/observer.ts';
import { RemElem } from '../src/server/core/ui/rem-elem.ts';
import { screen } from '../src/server/core/ui/view.ts';

/** What the server side of an app costs: the bytes and the time of a change, the room of a session. */

export interface Figure {
  what: string;
  measured: number;
  limit: number;
  unit: string;
}

/** Lines of three elements each, with texts, styles and handlers; like the rows of a list they share their names. */
const lines = (count: number): Definition[] =>
  Array.from({ length: count }, (_, i) => ({
    class: 'Container',
    name: 'line',
    className: 'line',
    style: { display: 'flex', color: 'red' },
    children: [
      { class: 'Span', name: 'text', innerText: `Line ${i}`, style: { width: '50%' } },
      { class: 'Button', name: 'open', innerText: 'Open', style: { width: '50%' }, _on: { onClick: 'open' } },
    ],
  }));

class Small extends screen(lines(33)) {
  open(): void {}
}
publish('Bench.Small', Small);

class Large extends screen(lines(1000)) {
  open(): void {}
}
publish('Bench.Large', Large);

let sent: FromApp[] = [];

const turn = (): Promise<void> => new Promise((done) => setImmediate(done));

/** Milliseconds that a job takes in a process that has done it before. */
function timeOf(job: () => void): number {
  const warmUp = 30;
  const taken: number[] = [];
  for (let i = 0; i < warmUp * 2; i++) {
    const start = performance.now();
    job();
    if (i >= warmUp) taken.push(performance.now() - start);
  }
  return taken.sort((a, b) => a - b)[warmUp >> 1]!;
}

function startProcess(): void {
  setHost({ mode: 'process', send: (message) => void sent.push(message), exit() {}, install() {} });
  const place = { appid: 'bench', url: 'http://bench', name: 'bench', online: true, path: '/bench' };
  handleMessage({ type: 'initApp', sender: 'master', publicUrl: '', ...place });
  setSessionClass(Session);
}

/** One element's new text, in the frame that the client gets from its socket. */
async function changeBytes(): Promise<number> {
  const session = new Session('change');
  const line = session.show(Large).elements.at(-1)!;
  await turn();
  await turn();
  sent = [];
  (line['text'] as { innerText: string }).innerText = 'Line 1000';
  await turn();
  await turn();
  const [message] = sent;
  if (message?.type !== 'pr') throw new Error('The change was not sent');
  return Buffer.byteLength(`42${JSON.stringify(['appmsg', { content: message.content }])}`);
}

/** The bytes that the process can't do without. */
export async function usedHeap(): Promise<number> {
  setFlagsFromString('--expose_gc');
  const collect = runInNewContext('gc') as () => void;
  for (let i = 0; i < 5; i++) await turn();
  sent = [];
  collect();
  return process.memoryUsage().heapUsed;
}

/** Kilobytes that each of a thousand sessions holds. */
async function sessionRoom(): Promise<number> {
  const before = await usedHeap();
  const count = 1000;
  for (let i = 0; i < count; i++) new Session(`room${i}`).show(Small);
  const room = (await usedHeap()) - before;
  for (const id of Object.keys(state.sessionMap)) delete state.sessionMap[id];
  return room / count / 1024;
}

function openingTime(): number {
  return timeOf(() => {
    const session = new Session('open');
    session.show(Large);
    JSON.stringify(session.cmdCache);
    delete state.sessionMap[session.id];
  });
}

function scanTime(): number {
  const before = RemElem.useProxy;
  RemElem.useProxy = false;
  const session = new Session('scan');
  const view = session.show(Large);
  const time = timeOf(() => Observer.observeObservers());
  view.close();
  RemElem.useProxy = before;
  return time;
}

/** As a screen waits for documents, these for their rows, and so on down to the database. */
class Steps {
  *down(left: number): Waiting<void> {
    yield* left ? this.down(left - 1) : breathe();
  }
}
publish('Bench.Steps', Steps);

/** Microseconds that each of the methods takes, without what it does. */
async function callTime(): Promise<number> {
  const [depth, count] = [100, 300];
  const steps = new Steps();
  let best = Infinity;
  for (let i = 0; i < count; i++) {
    const start = performance.now();
    await new Promise<void>((done) => run(steps.down(depth), () => done()));
    best = Math.min(best, performance.now() - start);
  }
  return (best * 1000) / depth;
}

export async function measureServerCore(): Promise<Figure[]> {
  startProcess();
  return [
    {
      what: 'one property change, as the client gets it',
      measured: await changeBytes(),
      limit: 120,
      unit: 'bytes',
    },
    {
      what: 'a session with 100 elements, among 1,000',
      measured: await sessionRoom(),
      limit: 250,
      unit: 'KB',
    },
    { what: 'opening a screen of 3,000 elements', measured: openingTime(), limit: 30, unit: 'ms' },
    { what: 'a method that waits for another one', measured: await callTime(), limit: 5, unit: 'µs' },
    { what: 'looking for changes in 3,000 elements', measured: scanTime(), limit: 3, unit: 'ms' },
  ];
}
