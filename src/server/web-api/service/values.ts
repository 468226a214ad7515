import { UID20ToUID36, UID24ToUID36, UID36ToUID20, UID36ToUID24 } from '../../../shared/ids.ts';
import type { AnyValueList } from '../../../shared/value-list.ts';
import { classDT, type DataType } from '../../core/locale/datatypes.ts';
import type { Locale } from '../../core/locale/locale.ts';
import { isGuid } from '../../core/text/codecs.ts';

/** Values as the web API shows them: ids as GUIDs, fixed choices by name, dates as texts. */

/** A property, or the argument or result of a method. */
export interface ValueKind {
  readonly datatype?: DataType | undefined;
  readonly maxlength?: number | undefined;
  readonly enum?: AnyValueList | undefined;
}

const unchanged = (id: string): string => id;

/** By the length under which ids are stored. Arguments name none, and are ids of the usual length. */
const guidForms: Readonly<Record<number, { from(guid: string): string; to(id: string): string }>> = {
  20: { from: UID36ToUID20, to: UID20ToUID36 },
  24: { from: UID36ToUID24, to: UID24ToUID36 },
  36: { from: unchanged, to: unchanged },
};
const usualLength = 24;

const idFrom = (guid: unknown, { maxlength = usualLength }: ValueKind): string | null =>
  typeof guid === 'string' && guid.length === 36 && isGuid(guid)
    ? (guidForms[maxlength]?.from(guid) ?? null)
    : null;

function guidOf(id: string, { maxlength = usualLength }: ValueKind): string {
  if (id.length !== maxlength) return id;
  try {
    return guidForms[maxlength]?.to(id) ?? id;
  } catch {
    return id; // an app may have given it a key of its own making
  }
}

/** A literal of an address; null when the property can't have it. */
export function valueFromUrl(text: string, kind: ValueKind, locale: Locale): unknown {
  const { datatype } = kind;
  if (classDT(datatype) !== 's') {
    return text === 'null' ? null : locale.convertValue(text, { dstDT: datatype! });
  }
  if (!/^'(?:[^']|'')*'$/.test(text)) return null;
  const value = text.slice(1, -1).replaceAll("''", "'");
  return datatype === 'id' ? idFrom(value, kind) : value;
}

export function valueFromJson(value: unknown, kind: ValueKind): unknown {
  if (value === null || value === undefined) return null;
  if (kind.enum) {
    const members = kind.enum as unknown as Record<string, unknown>;
    return typeof value === 'string' && Object.hasOwn(members, value) ? members[value] : undefined;
  }
  return kind.datatype === 'id' ? idFrom(value, kind) : value;
}

/** `written` is the value as the JSON of documents has it, if there is such a form already. */
export function valueToJson(stored: unknown, written: unknown, kind: ValueKind, locale: Locale): unknown {
  if (stored === null || stored === undefined) return null;
  const { datatype } = kind;
  if (kind.enum) return Object.entries(kind.enum).find(([, value]) => value === stored)?.[0];
  if (datatype === 'id') return guidOf(String(stored), kind);
  const type = classDT(datatype);
  if (type === 'dt' || type === 'bl')
    return written ?? locale.convertValue(stored, { srcDT: datatype!, dstDT: 'vc' });
  return written || stored;
}

/** The type of a method's result, as the answer's context names it. */
export const typeNames: Readonly<Partial<Record<DataType, string>>> = {
  vc: 'String',
  c: 'String',
  cl: 'String',
  id: 'Guid',
  i: 'Int32',
  ai: 'Int32',
  f: 'Double',
  d: 'Decimal',
  da: 'Date',
  ti: 'TimeOfDay',
  dt: 'DateTimeOffset',
  b: 'Boolean',
  bl: 'Binary',
};
