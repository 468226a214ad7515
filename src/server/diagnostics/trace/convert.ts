import moment from 'moment-timezone';
import { failureText } from '../../../shared/failure-text.ts';
import { isBytes } from '../../../shared/files/text.ts';

/**
 * Copies of the app's values as the trace keeps them: small, without cycles, and fit for JSON. Whatever the value does
 * while it is read, nothing of it reaches the app.
 */

const longestText = 255;
const missing = 'undefined';
const circular = '[Circular reference]';
/** So many entries of lists and records one value may have, with all that lies in it. */
const mostEntries = 10_000;
/** So many characters the whole texts of one value may have. */
export const mostCharacters = 200_000;

interface Copying {
  /** Long texts stay whole. */
  keep: boolean | undefined;
  entriesLeft: number;
  charactersLeft: number;
}

interface Describable {
  getDebugInfo(level?: number): unknown;
}

const describes = (value: object): value is Describable =>
  typeof (value as Partial<Describable>).getDebugInfo === 'function';

/**
 * The copy of a value. Lists are entered down to the child level; other objects only when there is a list of the objects
 * around them, unless they describe themselves.
 */
export function convertValue(
  value: unknown,
  keep?: boolean,
  objectList?: readonly object[],
  childLevel?: number,
): unknown {
  const how = { keep, entriesLeft: mostEntries, charactersLeft: mostCharacters };
  return copy(value, how, objectList, childLevel ?? 0);
}

/** A value with all that lies in it, as console lines are kept. */
export const convertDeep = (value: unknown): unknown => convertValue(value, true, [], 9999);

function copy(value: unknown, how: Copying, around: readonly object[] | undefined, level: number): unknown {
  switch (typeof value) {
    case 'undefined':
      return missing;
    case 'string':
      return copyText(value, how);
    case 'bigint':
      return String(value);
    case 'function':
      return 'function';
    case 'object':
      return value && guarded(() => copyObject(value, how, around, level));
    default:
      return value;
  }
}

function copyText(value: string, how: Copying): string {
  const most = how.keep ? how.charactersLeft : longestText;
  if (how.keep) how.charactersLeft -= Math.min(value.length, most);
  return value.length <= most ? value : `${value.slice(0, most)}...`;
}

function copyObject(
  value: object,
  how: Copying,
  around: readonly object[] | undefined,
  level: number,
): unknown {
  const isList = Array.isArray(value);
  if (!isList) {
    const plain = plainForm(value);
    if (plain !== undefined) return plain;
    if (describes(value)) return value.getDebugInfo(level);
  }
  const short = isList ? `Array(${value.length})` : '{...}';
  if (level < 0 || (!isList && !around)) return short;
  if (around?.includes(value)) return circular;
  const inside = around && [...around, value];
  const names = isList ? value : namesOf(value);
  how.entriesLeft -= names.length;
  if (how.entriesLeft < 0) return short;
  return isList
    ? Array.from(value, (entry) => copy(entry, how, inside, level - 1))
    : recordOf(value, names as string[], (entry) => copy(entry, how, inside, 0));
}

/** What stands for times and bytes. */
function plainForm(value: object): Date | string | undefined {
  if (value instanceof Date) return new Date(value);
  if (moment.isMoment(value)) return value.toDate();
  return isBytes(value) ? `ArrayBuffer(${value.byteLength})` : undefined;
}

/** The own properties; what an error says is hidden among them. */
const namesOf = (value: object): string[] =>
  value instanceof Error ? [...new Set(['message', 'stack', ...Object.keys(value)])] : Object.keys(value);

const recordOf = (
  value: object,
  names: string[],
  convert: (value: unknown) => unknown,
): Record<string, unknown> =>
  Object.fromEntries(
    names.map((name) => [name, guarded(() => convert((value as Record<string, unknown>)[name]))]),
  );

/** Reads something of the app; what fails leaves a mark in its place. */
function guarded<T>(read: () => T): T | string {
  try {
    return read();
  } catch (error) {
    return `[Unreadable: ${failureText(error)}]`;
  }
}

/** One parameter of an item: a plain value, the beginning of a list, or the properties of an object. */
export interface Parameter {
  /** The name. */
  _n: string;
  _v?: unknown;
  /** The length of a list; its first elements are `i0` to `i9`. */
  _l?: number;
  [property: string]: unknown;
}

const shownElements = 10;

export function parameterOf(name: string, value: unknown, keep: boolean): Parameter {
  const fields = guarded(() => fieldsOf(value));
  if (typeof fields === 'object') return { _n: name, ...fields };
  return { _n: name, _v: fields ?? convertValue(value, keep) };
}

function fieldsOf(value: unknown): Record<string, unknown> | undefined {
  if (Array.isArray(value)) {
    const shown = value.slice(0, shownElements).map((element, i) => [`i${i}`, convertValue(element)]);
    return { _l: value.length, ...Object.fromEntries(shown) };
  }
  if (typeof value !== 'object' || !value || plainForm(value) !== undefined) return undefined;
  const shown = describes(value) ? value.getDebugInfo() : value;
  if (typeof shown !== 'object' || !shown) return { _v: convertValue(shown) };
  return recordOf(shown, namesOf(shown), (entry) => convertValue(entry));
}

/** The JSON text of a value. What has no JSON form, though an object describes itself with it, is replaced in it. */
export function jsonText(value: unknown): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    return JSON.stringify(guarded(() => JSON.parse(JSON.stringify(value, withoutCycles())) as unknown));
  }
}

function withoutCycles(): (this: unknown, name: string, value: unknown) => unknown {
  const around: unknown[] = [];
  return function (_, value) {
    if (typeof value === 'bigint') return String(value);
    if (typeof value !== 'object' || value === null) return value;
    while (around.length && around.at(-1) !== this) around.pop();
    if (around.includes(value)) return circular;
    around.push(value);
    return value;
  };
}
