import { watched as coroutines } from '../../../../shared/coroutine.ts';
import { oncePerTurn } from '../../../../shared/next-turn.ts';
import { watched as timers } from '../../../../shared/timers.ts';
import { kindOf } from '../../kind.ts';
import { publish } from '../../namespace.ts';
import { noticed, rawOf, type Change, type ChangeCallback } from './interception.ts';

interface Entry {
  cb: ChangeCallback;
  /** The object's values when it was last looked at. */
  copy: Record<string, unknown>;
}

/** Properties that a scan never compares. */
const skippedProps = new Set([
  'id',
  'name',
  'class',
  'obs',
  'pid',
  'sendChg',
  'view',
  'app',
  'animations',
  'dataMap',
  'elements',
  'parent',
  'rownum',
  'definedProperties',
]);

function isCompared(name: string, value: unknown): boolean {
  if (skippedProps.has(name) || typeof value === 'function') return false;
  const kind = kindOf(value);
  return kind !== 'element' && kind !== 'datamap' && kind !== 'row';
}

/** Stands for a last known value that equals no other. */
const unlikeAll = {};

/** Rows share one key, since there are many and they come and go. */
const rowKey = '§';

const scan = oncePerTurn(() => Observer.observeObservers());

/**
 * Finds changes by comparing observed objects with their last known values. Elements use it in a page, where their
 * writes are not intercepted; data maps, rows and formulas use it everywhere.
 */
export class Observer {
  /** Who observes what, in the order in which the objects were first observed. */
  static observers = new Map<object, Entry[]>();
  static skippedProps = skippedProps;

  static getObjectID(object: object): string {
    return kindOf(object) === 'row' ? rowKey : (object as { id: string }).id;
  }

  static observe(object: object, callback: ChangeCallback): void {
    const raw = rawOf(object);
    const entries = Observer.observers.get(raw) ?? [];
    if (entries.some(({ cb }) => cb === callback)) return;
    Observer.observers.set(raw, [...entries, { cb: callback, copy: { ...raw } }]);
  }

  static unobserve(object: object, callback: ChangeCallback): void {
    const raw = rawOf(object);
    const left = Observer.observers.get(raw)?.filter(({ cb }) => cb !== callback);
    if (left?.length) Observer.observers.set(raw, left);
    else Observer.observers.delete(raw);
  }

  /** Forgets everything about an object. */
  static deleteObservers(object: object): void {
    Observer.observers.delete(rawOf(object));
  }

  /** Somebody else has shown another value than the last known one: the next scan finds a change, whatever stands there. */
  static noteShown(object: object, name: string, value: unknown, callback: ChangeCallback): void {
    const copy = Observer.observers.get(rawOf(object))?.find(({ cb }) => cb === callback)?.copy;
    if (copy && copy[name] !== value) copy[name] = unlikeAll;
  }

  /** For code that knows of a change itself and tells the object's observers at once. */
  static getNotifier(object: object): { notify(change: Partial<Change>): void } {
    return {
      notify(change) {
        const record = { ...change, object } as Change;
        for (const { cb } of Observer.observers.get(rawOf(object)) ?? []) cb([record]);
      },
    };
  }

  /** Plans one scan for the next turn. */
  static markObservers(): void {
    scan();
  }

  static observeObservers(): void {
    let done = false;
    try {
      for (const [object, entries] of Observer.observers) {
        for (const entry of entries) {
          const changes = changesOf(object as Record<string, unknown>, entry.copy);
          if (changes) entry.cb(changes);
        }
      }
      done = true;
    } finally {
      if (!done) scan(); // an observer has failed; those behind it are still to hear of their changes
    }
  }
}
publish('Observer', Observer);
noticed.change = (object) => {
  if (Observer.observers.has(object)) scan();
};

/** What differs from the last look; the copy then has the new values. */
function changesOf(object: Record<string, unknown>, copy: Record<string, unknown>): Change[] | undefined {
  let changes: Change[] | undefined;
  for (const name in object) {
    const value = object[name];
    const oldValue = copy[name];
    if (value === oldValue) continue;
    copy[name] = value;
    if (Number.isNaN(value) && Number.isNaN(oldValue)) continue;
    if (isCompared(name, value)) (changes ??= []).push({ name, object, oldValue, type: 'update' });
  }
  return changes;
}

/** Makes every resumed method and every timer look for changes afterwards. */
export function scanAfterWork(): void {
  if (timers.beforeTimer === scan) return;
  coroutines.beforeResume = timers.beforeTimer = scan;
  console.warn('Using simulated observers');
}
