import '../src/server/diagnostics/register.ts';
import { setHost } from '../src/server/core/host.ts';
import { Session } from '../src/server/core/session/session.ts';
import { DTT } from '../src/server/diagnostics/trace/dtt.ts';
import type { Figure } from './server-core.ts';

/** What the debug trace costs a session: nothing while it is off, and little while it is on. */

const count = 10_000;
const rounds = 20;

/** The best time of a job that does something that often, in nanoseconds for each time. */
function timeOf(job: () => void): number {
  let best = Infinity;
  for (let round = 0; round < rounds; round++) {
    const start = performance.now();
    job();
    best = Math.min(best, performance.now() - start);
  }
  return (best * 1_000_000) / count;
}

/** The calls that a request makes while the trace is off. The least event of a client takes some hundred nanoseconds. */
function costWhenOff({ dttobj: trace }: Session): number {
  const error = new Error('never recorded');
  return timeOf(() => {
    for (let i = 0; i < count; i++) {
      trace.beginRequest([]);
      trace.setRequestName('request');
      trace.addItem('', DTT.ItemTypeMap.LOG, '', []);
      trace.addException('', error);
      trace.endRequest();
    }
  });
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
  return time / 1000;
}

export async function measureDiagnostics(): Promise<Figure[]> {
  setHost({ mode: 'process', send: (message) => void JSON.stringify(message), exit() {}, install() {} });
  const session = new Session('bench');
  return [
    {
      what: "a request's calls to a trace that is off",
      measured: costWhenOff(session),
      limit: 100,
      unit: 'ns',
    },
    {
      what: 'an item of a trace that is on, delivered',
      measured: costOfItem(session),
      limit: 10,
      unit: 'µs',
    },
  ];
}
