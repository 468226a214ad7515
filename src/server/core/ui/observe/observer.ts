import { watched as coroutines } from '../../../../shared/coroutine.ts';
import { oncePerTurn } from '../../../../shared/next-turn.ts';
import { watched as timers } from '../../../../shared/timers.ts';
import { kindOf } from '../../kind.ts';
import { publish } from '../../namespace.ts';
import type { Change, ChangeCallback } from './interception.ts';

interface Entry {
  obj: object;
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

const isCompared = (name: string, value: unknown): boolean => {
  if (skippedProps.has(name) || typeof value === 'function') return false;
  if (typeof value !== 'object' || value === null) return true;
  const kind = kindOf(value);
  return kind !== 'element' && kind !== 'datamap' && kind !== 'row';
};

/** Rows share one key, since there are many and they come and go. */
const rowKey = '§';

const scan = oncePerTurn(() => Observer.observeObservers());

/**
 * Finds changes by comparing observed objects with their last known values. Elements use it in a page, where their
 * writes are not intercepted; data maps, rows and formulas use it everywhere.
 */
export class Observer {
  /** Entries by the objects' keys, in the order in which the objects were first observed. */
  static observers = new Map<string, Entry[]>();
  static skippedProps = skippedProps;

  static getObjectID(object: object): string {
    return kindOf(object) === 'row' ? rowKey : (object as { id: string }).id;
  }

  static observe(object: object, callback: ChangeCallback): void {
    const key = Observer.getObjectID(object);
    const entries = Observer.observers.get(key);
    if (entries?.some(({ obj, cb }) => obj === object && cb === callback)) return;
    const entry = { obj: object, cb: callback, copy: snapshot(object) };
    if (entries) entries.push(entry);
    else Observer.observers.set(key, [entry]);
  }

  static unobserve(object: object, callback: ChangeCallback): void {
    let removed = false;
    keep(object, ({ obj, cb }) => {
      if (removed || obj !== object || cb !== callback) return true;
      removed = true;
      return false;
    });
  }

  /** Forgets everything about an object. */
  static deleteObservers(object: object): void {
    keep(object, ({ obj }) => obj !== object);
  }

  /** For code that knows of a change itself and tells the object's observers at once. */
  static getNotifier(object: object): { notify(change: Partial<Change>): void } {
    return {
      notify(change) {
        const record = { ...change, object } as Change;
        const entries = Observer.observers.get(Observer.getObjectID(object)) ?? [];
        for (const { obj, cb } of [...entries]) if (obj === object) cb([record]);
      },
    };
  }

  /** Plans one scan for the next turn. */
  static markObservers(): void {
    scan();
  }

  static observeObservers(): void {
    for (const entries of Observer.observers.values()) {
      for (const entry of [...entries]) {
        const changes = changesOf(entry);
        if (changes) entry.cb(changes);
      }
    }
  }
}
publish('Observer', Observer);

function keep(object: object, wanted: (entry: Entry) => boolean): void {
  const key = Observer.getObjectID(object);
  const left = Observer.observers.get(key)?.filter(wanted);
  if (left?.length) Observer.observers.set(key, left);
  else Observer.observers.delete(key);
}

function snapshot(object: object): Record<string, unknown> {
  const copy: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(object)) if (isCompared(name, value)) copy[name] = value;
  return copy;
}

function changesOf({ obj, copy }: Entry): Change[] | undefined {
  let changes: Change[] | undefined;
  const object = obj as Record<string, unknown>;
  for (const name in object) {
    const value = object[name];
    if (value === copy[name] || !Object.hasOwn(object, name) || !isCompared(name, value)) continue;
    (changes ??= []).push({ name, object: obj, oldValue: copy[name], type: 'update' });
    copy[name] = value;
  }
  return changes;
}

/** Makes every resumed method and every timer look for changes afterwards. */
export function scanAfterWork(): void {
  coroutines.beforeResume = timers.beforeTimer = () => Observer.markObservers();
}
