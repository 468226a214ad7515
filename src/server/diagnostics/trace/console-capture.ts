import { state } from '../../core/process/state.ts';
import type { Session } from '../../core/session/session.ts';
import { convertDeep } from './convert.ts';
import type { DTT } from './dtt.ts';
import { ItemTypeMap, type ItemKind } from './types.ts';

/** What a console call passes first to say whose line it is. */
export interface TraceTag {
  tag: 'dtt';
  app: Session;
  /** The design id of the statement that writes. */
  objid?: string;
}

type Output = (...values: unknown[]) => void;
type Level = 'log' | 'warn' | 'error';

const kinds = { log: ItemTypeMap.LOG, warn: ItemTypeMap.WARNING, error: ItemTypeMap.EXCEPTION } as const;

/** The console's own functions. */
let outputs: Record<Level, Output> | undefined;

const through =
  (level: Level): Output =>
  (...values) =>
    traceLine(outputs![level], kinds[level], values);

const redirected = { log: through('log'), warn: through('warn'), error: through('error') };

/** Leads the process's console through the traces, once however often it is called. */
export function captureConsole(): void {
  outputs ??= { log: console.log, warn: console.warn, error: console.error };
  Object.assign(console, redirected);
}

let leftAlone = false;

/** Runs something whose lines go to the console in any case: what a trace says of itself would come back to it. */
export function untraced(work: () => void): void {
  const before = leftAlone;
  leftAlone = true;
  try {
    work();
  } finally {
    leftAlone = before;
  }
}

/** Gives a console line to the trace of the session that it belongs to, or else to the console. */
export function traceLine(output: Output, kind: ItemKind, values: unknown[]): void {
  const tag = tagOf(values[0]);
  const line = tag ? values.slice(1) : values;
  const trace = (tag ? tag.app : onlySession())?.dttobj as DTT | undefined;
  if (leftAlone || !trace?.enabled) {
    output(...line);
    return;
  }
  untraced(() => {
    const item = trace.addItem(tag?.objid ?? '', kind, '', line);
    if (item && kind !== ItemTypeMap.LOG) Object.assign(item, { consoleLog: true, msg: convertDeep(line) });
    // A file that is never written must not be the only place of a line, and who designs the app reads them as they come.
    if (trace.traceEnabled ? !trace.canTraceSession() : state.design) output(...line);
  });
}

function tagOf(value: unknown): TraceTag | undefined {
  try {
    const isTag = typeof value === 'object' && (value as Partial<TraceTag> | null)?.tag === 'dtt';
    return isTag ? (value as TraceTag) : undefined;
  } catch {
    return undefined; // any object may be written to the console, also one that fails when it is read
  }
}

/** In a process with a single session every line belongs to it. */
function onlySession(): Session | undefined {
  let only: Session | undefined;
  for (const id in state.sessionMap) {
    if (only) return undefined;
    only = state.sessionMap[id];
  }
  return only;
}
