import { host } from '../host.ts';
import { kindOf } from '../kind.ts';
import { failureOf } from '../process/log.ts';
import { state, strangersConnect } from '../process/state.ts';
import { excludedProp } from '../ui/observe/changes.ts';
import type { Addressable, Session } from './session.ts';

/** The values that the test recorder expects of an element, or of the last popup ("popup"). */
export interface TaggingEntry {
  elId: string;
  elName?: string;
  elNotFound?: boolean;
  properties?: { name: string; value?: unknown }[];
}

interface TaggingResult {
  elId: string;
  elNotFound: boolean | undefined;
  error?: true;
  elName?: string | undefined;
  props?: { propName: string; oldValue: unknown; newValue: unknown }[];
}

/** Puts the console operation `test` of the recorder in place, bound to the newest session. */
export function exposeConsoleTest({ id }: Session): void {
  const test = (name: string, value: unknown): void => {
    const session = state.sessionMap[id]; // by its id: the console outlives the session
    if (!session) return;
    if (session.testAuto) session.sendCommands([{ id: 'consoleTest', cnt: { name, value } }]);
    else if (session.dttobj.enabled) console.log({ name, value });
  };
  Object.assign(console, { test });
}

/** Tells the recorder, if there may be one, of an error that reached no handler: also of one before a test could begin. */
export function reportToRecorder(session: Session, error: unknown, uncought?: true): void {
  if (!session.testAuto && !state.design) return;
  const { message: msg, stack } = failureOf(error);
  session.sendCommands([
    { id: 'sendExceptionToTestAuto', cnt: { msg, stack, ...(uncought ? { uncought } : {}) } },
  ]);
}

/** The recorder reads hidden elements and typed passwords: no stranger may start it. */
export function startRecording(session: Session): void {
  if (strangersConnect() || host.mode === 'design') return;
  session.testAuto = true;
}

export function setTaggingData(session: Session, entries?: TaggingEntry[]): void {
  if (!entries) return;
  for (const { elId, properties } of entries) {
    const element = session.eleMap[elId];
    if (element) for (const property of properties ?? []) property.value = element[property.name];
  }
  session.sendCommands([{ id: 'setTaggingData', cnt: entries }]);
}

export function calculateTagResults(session: Session, entries: TaggingEntry[]): void {
  session.sendCommands([
    { id: 'getTaggingDataResults', cnt: entries.map((entry) => compare(session, entry)) },
  ]);
}

function compare(session: Session, entry: TaggingEntry): TaggingResult {
  const isPopup = entry.elId === 'popup';
  const element = isPopup ? undefined : session.eleMap[entry.elId];
  const missing = Boolean(entry.elNotFound) || !(isPopup || element);
  const props: NonNullable<TaggingResult['props']> = [];
  for (const { name, value } of entry.properties ?? []) {
    const now: unknown = isPopup ? session.popupBoxContent.at(-1) : element?.[name];
    if (!missing && comparable(now) === comparable(value)) continue;
    props.push({ propName: name, oldValue: value || 'undefined', newValue: now || 'undefined' });
  }
  const result: TaggingResult = { elId: entry.elId, elNotFound: missing || entry.elNotFound };
  if (!missing && !props.length) return result;
  return { ...result, error: true, elName: isPopup ? 'popup' : entry.elName, props };
}

const comparable = (value: unknown): unknown =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : value;

const unread = new Set(['id', 'pid', 'oid', 'animations', ...excludedProp]);

export function getTestProperties(session: Session, { elId }: { elId: string }): void {
  const props =
    elId === 'popup' ? { content: session.popupBoxContent.at(-1) } : propertiesOf(session.eleMap[elId]);
  const data = { elId, props };
  session.sendCommands([
    { id: 'sendMessageToTestAuto', cnt: { type: 'testAutoMsg', content: { id: 'getTestProperties', data } } },
  ]);
}

function propertiesOf(element: Addressable | undefined): Record<string, unknown> | undefined {
  if (!element) return undefined;
  const props: Record<string, unknown> = {};
  for (const [name, value] of Object.entries({ ...element, style: element['style'] })) {
    const isPlain = typeof value !== 'function' && kindOf(value) === undefined;
    if (isPlain && !unread.has(name) && fitsJson(value)) props[name] = value as unknown;
  }
  return props;
}

function fitsJson(value: unknown): boolean {
  try {
    JSON.stringify(value);
    return true;
  } catch {
    return false;
  }
}
