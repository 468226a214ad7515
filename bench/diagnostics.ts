import '../src/server/diagnostics/register.ts';
import { setHost } from '../src/server/core/host.ts';
import { handleMessage } from '../src/server/core/process/start.ts';
import { state } from '../src/server/core/process/state.ts';
import { Session } from '../src/server/core/session/session.ts';
import { DTT } from '../src/server/diagnostics/trace/dtt.ts';
import type { Figure } from './server-core.ts';

/** What the debug trace costs a session: nothing while it is off, and little while it is on. */

const count = 10_000;
const rounds = 20;

/** The best time of a job that does something that often, in microseconds for each time. */
function timeOf(job: () => void): number {
  let best = Infinity;
  for (let round = 0; round < rounds; round++) {
    const start = performance.now();
    job();
    best = Math.min(best, performance.now() - start);
  }
  return (best * 1000) / count;
}

/** What a trace that is off adds to a client's event, in percent of the event's own time. */
function costWhenOff(session: Session): number {
  const { dttobj: trace } = session;
  const error = new Error('never recorded');
  const calls = timeOf(() => {
    for (let i = 0; i < count; i++) {
      trace.beginRequest([]);
      trace.setRequestName('request');
      trace.addItem('', DTT.ItemTypeMap.LOG, '', []);
      trace.addException('', error);
      trace.endRequest();
    }
  });
  const event = timeOf(() => {
    for (let i = 0; i < count; i++) {
      handleMessage({
        type: 'appmsg',
        sid: session.id,
        cid: 'c',
        content: [{ id: 'onResize', content: {} }],
      });
    }
  });
  console.log(calls, event);
  return (100 * calls) / event;
}

/** Statements and their results, as the database layer records them, until they have left. */
function costOfItem({ dttobj }: Session): number {
  const trace = dttobj as DTT;
  const { QUERY, QUERYRES } = DTT.ItemTypeMap;
  trace.enabled = true;
  const time = timeOf(() => {
    trace.beginRequest();
    for (let i = 0; i < count; i += 2) {
      const query = trace.addItem('db', QUERY, 'Club query');
      trace.addItemParam('SQL', 'select * from events where id = $1', query);
      trace.addItemParam('parameters', [i], query);
      const result = trace.addItem(query, QUERYRES);
      trace.addItemParam('Total rows', 1, result);
      trace.addItemParam('Data', '[{"id":1,"title":"Ride"}]', result);
    }
    trace.currRequest!.close();
    trace.currRequest = null;
  });
  trace.enabled = false; // or it would take the figures off the console
  return time;
}

export async function measureDiagnostics(): Promise<Figure[]> {
  setHost({ mode: 'process', send: (message) => void JSON.stringify(message), exit() {}, install() {} });
  state.parentType = 'master';
  const session = new Session('bench');
  return [
    {
      what: "a trace that is off, beside a client's event",
      measured: costWhenOff(session),
      limit: 1,
      unit: '%',
    },
    {
      what: 'an item of a trace that is on, delivered',
      measured: costOfItem(session),
      limit: 10,
      unit: 'us',
    },
  ];
}
