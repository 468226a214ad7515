/*
 * Drives the session trace through its public methods under a fake clock and checks what reaches
 * the preview, the console and the outgoing messages. Most tests switch a recorded session on, add
 * items, move the clock past the close margin of 500 ms and read the JSON of the requests that
 * left. The tests share the list of sent messages, the session map and the host, so the hooks and
 * the tests themselves put these back. The later groups cover limits on items, instrumented code,
 * delivery in a page, and console lines.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { recordedSession, useProcess, type Recorded } from '../../../../test/diagnostics/session.ts';
import { sent } from '../../../../test/setup/session.ts';
import { host, setHost } from '../../core/host.ts';
import { publish } from '../../core/namespace.ts';
import { state } from '../../core/process/state.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import { screen } from '../../core/ui/view.ts';
import { convertValue } from './convert.ts';
import { DTTItem } from './dtt-item.ts';
import { DTT } from './dtt.ts';
import type { Delivery } from './types.ts';

useProcess();

const { ENTERMETH, EXCEPTION, LOG, QUERY, QUERYRES, WARNING, WATCH } = DTT.ItemTypeMap;

/**
 * One plain and one password input, because the trace decides by the target's type whether a typed
 * value is masked.
 */
class Login extends screen([
  { class: 'Input', name: 'user' },
  { class: 'Input', name: 'password', type: 'password' },
] as const) {}
publish('Test.TracedLogin', Login);

/**
 * Parsed JSON, not a DTTRequest: toJSON omits parent and count, and items holds just those that
 * had not been delivered before.
 */
interface Read {
  id: string;
  name: string;
  itemsSent?: number;
  items: { type?: string; name?: string; objid?: string; msg?: any; params?: any[]; dt?: number }[];
}

/**
 * Index into the shared list of sent messages. Each look moves it to the end, so calling
 * delivered() and dropping the result discards what came so far.
 */
let place = 0;
/** The requests that have left since the last look. */
function delivered(): Read[] {
  const news = sent.slice(place);
  place = sent.length;
  return news
    .filter(({ type }) => type === 'dtt')
    .map((message) => JSON.parse((message as { content: Delivery }).content.req) as Read);
}

/** The notices of the session's clients. */
const notices = ({ cmdCache }: Recorded): UiCommand[] =>
  cmdCache.flatMap(({ cmds }) => cmds).filter(({ obj }) => obj?.startsWith('preview-'));

beforeEach(() => {
  // Date is faked along with the timers, since the age of a request and the dt of its items come
  // from the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  delivered();
});
afterEach(() => {
  vi.useRealTimers();
  state.params = {};
  // A console line without a tag goes to the sole session there is, so one left over here would
  // change where later lines end up.
  for (const id of Object.keys(state.sessionMap)) delete state.sessionMap[id];
});

function live(): { session: Recorded; trace: DTT } {
  const session = recordedSession();
  session.fireParameterChange('enableDtt', undefined, session.id);
  // Keeps methods and statements out unless a test asks for them.
  session.dttobj.fullTrace = false;
  return { session, trace: session.dttobj };
}

test('a trace that is off records nothing', () => {
  const { dttobj: trace } = recordedSession();
  trace.beginRequest([{ id: 'onStart' }]);
  expect(trace.currRequest).toBeNull();
  expect(trace.addItem('', LOG)).toBeUndefined();
  trace.addException('', new Error('e'));
  trace.endRequest();
  // Twice the close margin, so a close planned by mistake would have delivered by now.
  vi.advanceTimersByTime(1000);
  expect(delivered()).toEqual([]);
});

describe('requests', () => {
  test('leave half a second after their end, and take in what comes before that', () => {
    const { trace } = live();
    trace.beginRequest([{ id: 'onStart', content: { a: 1 } }]);
    trace.setRequestName('first');
    trace.setRequestName('second');
    trace.endRequest();
    vi.advanceTimersByTime(100);
    // The close planned for 500 ms is taken back and the request goes on. Its early return also
    // skips the events of this batch, which is why no onPause item is expected below.
    trace.beginRequest([{ id: 'onPause' }]);
    trace.addWarning('w', 'careful');
    trace.endRequest();
    // The second end, at 100 ms, plans the close for 600 ms. This stops at 599, and the next
    // millisecond delivers.
    vi.advanceTimersByTime(499);
    expect(delivered()).toEqual([]);
    vi.advanceTimersByTime(1);
    expect(delivered()).toMatchObject([
      {
        name: 'first',
        items: [
          { type: 'i', name: 'Info: onStart', objid: 'app', msg: '{"a":1}' },
          { type: WARNING, objid: 'w', dt: 100, params: [{ _n: 'message', _v: 'careful' }] },
        ],
      },
    ]);
  });

  test('an old one is closed when a new batch comes', () => {
    const { trace } = live();
    trace.beginRequest([{ id: 'onStart' }]);
    vi.advanceTimersByTime(5900);
    trace.endRequest();
    vi.advanceTimersByTime(100);
    // At 6000 ms the request is too old to be reused, although its close is still pending for
    // 6400. It is delivered at once, under the name of its first named item, as none was set.
    trace.beginRequest([{ id: 'onPause' }]);
    expect(delivered()).toMatchObject([{ name: 'Info: onStart' }]);
    expect(trace.currRequest!.items).toHaveLength(1);
  });

  test('a result that comes late follows its statement', () => {
    const { trace } = live();
    trace.beginRequest();
    const query = trace.addItem('db', QUERY, 'Club query')!;
    trace.endRequest();
    vi.advanceTimersByTime(500);
    const [first] = delivered();
    // The owner is the statement's item, so the result joins that item's request even though it
    // has left. Adding to a delivered request plans another close, which sends the new item alone;
    // itemsSent still reads 1 because it is updated after the delivery.
    trace.addItem(query, QUERYRES);
    trace.beginRequest([{ id: 'onPause' }]);
    vi.advanceTimersByTime(500);
    expect(delivered()).toMatchObject([
      { id: first!.id, itemsSent: 1, items: [{ type: QUERYRES, objid: `ite-${first!.id}-1` }] },
    ]);
    expect(trace.currRequest!.items).toHaveLength(1);
  });

  test('hold nothing that could break them, and no typed password', () => {
    const { session, trace } = live();
    const view = session.show(Login);
    vi.advanceTimersByTime(500);
    delivered();
    const typed = (obj: string): object => ({
      id: 'chgProp',
      obj,
      content: { name: 'value', value: 'secret' },
    });
    const key = { id: 'onKeypress', obj: view.password.id, content: { keyCode: 'secret' } };
    // The plain input keeps its text. The password's value is masked, and so is that of the
    // unknown element, whose type can't be checked. The key event loses its keyCode, which would
    // spell out the password.
    trace.beginRequest([typed(view.user.id), typed(view.password.id), typed('gone'), key] as never);
    // JSON.stringify throws on a bigint, so one left unconverted would cost the whole delivery.
    trace.addItem('', QUERY, 'odd', { big: 5n });
    trace.addItemParam('p', { getDebugInfo: () => ({ n: 5n }) }, trace.addItem('', QUERY, 'odd'));
    trace.endRequest();
    vi.advanceTimersByTime(500);
    const [{ items }] = delivered() as [Read];
    expect(items.map(({ msg }) => JSON.stringify(msg ?? '').includes('secret'))).toEqual([
      true,
      false,
      false,
      false,
      false,
      false,
    ]);
    expect(items.slice(4)).toMatchObject([{ msg: { big: '5' } }, { params: [{ _n: 'p', n: '5' }] }]);
  });
});

describe('items', () => {
  test('an exception counts once, and clients hear of it', () => {
    const { session, trace } = live();
    const error = new Error('broken');
    trace.addException('a', error);
    // The first call marked the error object as handled, so this one is dropped. A plain text
    // can't carry that mark.
    trace.addException('b', error);
    trace.addException('', 'a text');
    expect(trace.currRequest!.items.map(({ objid }) => objid)).toEqual(['a', '']);
    expect(notices(session)).toEqual([
      { obj: 'preview-exception', txt: 'broken' },
      { obj: 'preview-exception', txt: 'a text' },
    ]);
  });

  test('a full request says so once, and the next one waits', () => {
    const { trace } = live();
    const output = vi.spyOn(console, 'log').mockImplementation(() => {});
    // Makes close() keep the request in reqList, where the next item looks for a full predecessor.
    trace.dttCode = true;
    for (let i = 0; i < DTT.MaxItems + 3; i++) trace.addItem('', LOG, 'n', []);
    const { items } = trace.currRequest!;
    expect(items).toHaveLength(DTT.MaxItems + 1);
    expect(items.at(-1)!.params).toEqual([{ _n: 'message', _v: 'Too many items... Debug stopped' }]);
    vi.advanceTimersByTime(500);
    // The full request is 500 ms old, which is within the margin for calming down; at 1001 ms a
    // new one may open.
    expect(trace.addItem('', LOG)).toBeUndefined();
    vi.advanceTimersByTime(501);
    expect(trace.addItem('', LOG)).toBeInstanceOf(DTTItem);
    expect(output).toHaveBeenCalledWith('[DTT.addItem] Delta too short: 500 ms');
    output.mockRestore();
  });

  test('kinds that come too often are stopped', () => {
    const { trace } = live();
    trace.dttFilter = { watch: false };
    const count = (type: string, number: number): number => {
      let added = 0;
      for (let i = 0; i < number; i++) if (trace.addItem('', type)) added++;
      return added;
    };
    // Watches are filtered from the start. Log 1001 trips the limit, adds the warning and sets the
    // filter to false; log 1002 is refused by that filter, which waiting does not lift.
    expect([count(WATCH, 1), count(LOG, 1002), count(QUERY, 102)]).toEqual([0, 1000, 100]);
    expect(trace.currRequest!.items.filter(({ type }) => type === WARNING)).toMatchObject([
      { objid: 'STOP-log', params: [{ _v: 'Too many logs... LOG stopped' }] },
      { objid: 'STOP-query', params: [{ _v: 'Too many queries... QUERY log stopped' }] },
    ]);
    vi.advanceTimersByTime(2000);
    expect(count(LOG, 1)).toBe(0);
  });

  test('of instrumented code: methods, changed variables, watches and ten iterations', () => {
    const { trace } = live();
    const hidden = trace.addItem('s0');
    expect([hidden, trace.addItem('', LOG)!.prevItemObjId]).toEqual([undefined, 's0']);
    trace.fullTrace = true;
    const method = trace.addItem('m1', ENTERMETH, 'outer')!;
    // Each value is compared with the last one kept on the method's item, so the second 1 leaves
    // its statement without parameters.
    for (const value of [1, 1, 2])
      trace.addItemParam('v', value, trace.addItem('s', undefined, '', undefined, method));
    expect(trace.currRequest!.items.slice(-3).map(({ params }) => params?.[0]!._v)).toEqual([
      1,
      undefined,
      2,
    ]);
    // No parent is given: the method is taken from the statement recorded just before.
    expect(trace.addItem('m2', ENTERMETH, 'inner')!.parentItem).toBe(method);

    trace.setWatchValue('w', 5, 'o', 'm1', method);
    trace.setWatchValue('w', 5, 'o', 'm1', method);
    // With an error the value 0 is ignored. The method in the next call was not entered, so it has
    // no readings to compare with and nothing is recorded.
    trace.setWatchValue('w', 0, 'o', 'm1', method, new Error('e'));
    trace.setWatchValue('w', 5, 'o', 'unknown', method);
    const watches = trace.currRequest!.items.filter(({ type }) => type === WATCH);
    expect(watches.map(({ msg }) => msg)).toEqual([{ value: 5 }, { err: 'e' }]);

    const loop = trace.addItem('loop', undefined, '', undefined, method)!;
    // checkLoop returns true all twelve times; it is addItem that refuses the last two, until
    // endLoop lets items in again.
    const taken = Array.from({ length: 12 }, () => trace.checkLoop(loop) && Boolean(trace.addItem('', LOG)));
    expect(taken.filter(Boolean)).toHaveLength(10);
    trace.endLoop('loop', method);
    expect(trace.addItem('', LOG)).toBeDefined();
  });
});

test('a delivery has an end, and a failure of it stays in the trace', () => {
  const { session, trace } = live();
  trace.beginRequest();
  const longLine = 'x'.repeat(9_000_000); // most of it is cut off
  for (let i = 0; i < 100; i++) trace.addItem('', LOG, '', [longLine]);
  trace.endRequest();
  vi.advanceTimersByTime(500);
  const [request] = delivered();
  const { length } = request!.items;
  expect([length > 50, request!.items.at(-1)!.type]).toEqual([true, WARNING]);
  // The closing warning is one of the received items. With 80 received, 79 are logs and 21 were
  // left out, which is 101 - 80.
  expect(request!.items.at(-1)!.params![0]._v).toContain(`last ${101 - length} of 100`);

  const parent = host;
  setHost({
    ...parent,
    send() {
      throw new Error('gone');
    },
  });
  trace.addItem('', LOG);
  vi.advanceTimersByTime(500);
  // Put back before the expectation, so that a failure there does not leave later tests with a
  // host that throws.
  setHost(parent);
  expect([trace.currRequest, session.dttobj.enabled]).toEqual([null, true]);
});

test('in a page the trace goes over the proxy, in its design page to the document', () => {
  const { session, trace } = live();
  setHost({ ...host, mode: 'page' });
  const got: unknown[] = [];
  // Keeps the keys alone: the test fixes the shape and order of the messages, not their content.
  const take = (data: object): void => void got.push(Object.keys(data));
  const deliver = (proxy: object): void => {
    session.proxy = proxy as never;
    trace.beginRequest();
    trace.addItem('', LOG);
    trace.endRequest();
    vi.advanceTimersByTime(500);
  };
  deliver({ sendDTT: take });
  const page = {
    getDocument: () => ({ listeners: [{ type: 'dtt', obj: { app: page }, cb: take }], sendMessage: take }),
  };
  deliver(page);
  setHost({ ...host, mode: 'process' });
  expect(got).toEqual([
    ['appid', 'req', 'offline'],
    ['appid', 'req'],
    ['type', 'cnt'],
  ]);
});

describe('console lines', () => {
  const written: unknown[][] = [];
  const write = (...line: unknown[]): void => void written.push(line);
  beforeEach(() => void written.splice(0));

  test('go to the trace of their session when it is on', () => {
    const { session, trace } = live();
    const [tag, other] = [session, recordedSession()].map((app) => ({ tag: 'dtt', app, objid: 'o' }));
    DTT.log(write, LOG, ['nobody']);
    DTT.log(write, LOG, [other, 'off', 1]);
    DTT.log(write, EXCEPTION, [tag, 'on', { a: 1 }]);
    expect(written).toEqual([['nobody'], ['off', 1]]);
    expect(trace.currRequest!.items).toMatchObject([
      { type: EXCEPTION, objid: 'o', consoleLog: true, msg: ['on', { a: 1 }] },
    ]);
    // With two sessions the untagged line stayed on the console; with one left it has an owner.
    delete state.sessionMap[other!.app.id];
    DTT.log(write, LOG, ['of the only session']);
    expect(trace.currRequest!.items).toHaveLength(2);
  });

  test('may be of any object', () => {
    const { session } = live();
    const hostile = {
      get tag(): never {
        throw new Error('no');
      },
    };
    DTT.log(write, LOG, [hostile]);
    delete state.sessionMap[session.id];
    DTT.log(write, LOG, [hostile]);
    expect(written).toEqual([[hostile]]);
  });

  test('that a value writes while it is recorded stay out', () => {
    const { trace } = live();
    const talkative = {
      getDebugInfo() {
        // Runs while the outer line is being converted, so this line goes to the console instead
        // of into the trace.
        DTT.log(write, LOG, ['inside']);
        return convertValue(1);
      },
    };
    DTT.log(write, LOG, [talkative]);
    expect([written, trace.currRequest!.items[0]!.msg]).toEqual([[['inside']], [1]]);
  });

  test('stay on the console when the file of their session is never written', () => {
    const session = recordedSession();
    // Sets the mode to file. Until the session has a name, canTraceSession() refuses it, and the
    // line would be lost if it left the console.
    session.dttobj.enableDttTrace = true;
    DTT.log(write, LOG, ['kept']);
    session.sessionName = 'anna';
    DTT.log(write, LOG, ['in the file']);
    expect(written).toEqual([['kept']]);
  });
});
