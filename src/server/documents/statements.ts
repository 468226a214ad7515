import type {
  AssignmentToken,
  DeleteQuery,
  InsertQuery,
  QueryToken,
  Row,
  UpdateQuery,
  ValueToken,
} from '../database/model/query.ts';
import type { DocumentProperty, DocumentSchema } from './schema.ts';

/**
 * The statements that save a document, one for each level of its class that has a table. Values travel as parameters, and
 * only columns of the class's own table are written.
 */

/** What the statements read of a document. */
export interface StoredValues {
  readonly loaded: boolean;
  readonly originalValues: Row | undefined;
  readonly datamap: { readonly upsert: boolean } | undefined;
  getProp(name: string): unknown;
  getOriginalValue(name: string): unknown;
}

const parameter = ({ datatype }: DocumentProperty, value: unknown): ValueToken => ({
  value,
  asPar: true,
  ...(datatype ? { dt: datatype } : {}),
});

/** The column of the level's table: a derived table has the base's key under a name of its own. */
const columnOf = ({ dmCode, pk }: DocumentProperty, { baseMD, fieldMap }: DocumentSchema): string =>
  (baseMD && pk && fieldMap[dmCode]) || dmCode;

const isOwn = ({ index }: DocumentProperty, { baseMD }: DocumentSchema): boolean =>
  index >= (baseMD?.properties.length ?? 0);

/** Null is a value, but not for what the database counts. */
const isGiven = ({ datatype }: DocumentProperty, value: unknown): boolean =>
  value !== undefined && !(value === null && datatype === 'ai');

const written = (level: DocumentSchema): DocumentProperty[] =>
  level.properties.filter((property) => property.isMaster() && property.datatype);

const assignment = (
  doc: StoredValues,
  level: DocumentSchema,
  property: DocumentProperty,
): AssignmentToken => ({
  field: columnOf(property, level),
  ...parameter(property, doc.getProp(property.name)),
});

export function insertOf(doc: StoredValues, level: DocumentSchema): InsertQuery | null {
  if (!level.dmCode) return null;
  const select = written(level)
    .filter(
      (property) => (isOwn(property, level) || property.pk) && isGiven(property, doc.getProp(property.name)),
    )
    .map((property) => assignment(doc, level, property));
  if (!select.length) return null;
  const counter = level.properties.find((property) => isOwn(property, level) && property.datatype === 'ai');
  return {
    type: 'i',
    table: level.dmCode,
    ...(doc.loaded || doc.datamap?.upsert ? { upsert: true } : {}),
    ...(counter ? { counter: counter.dmCode } : {}),
    select,
  };
}

export function updateOf(doc: StoredValues, level: DocumentSchema): UpdateQuery | null {
  const { originalValues } = doc;
  if (!level.dmCode || !originalValues) return null;
  const select = written(level)
    .filter((property) => isOwn(property, level) && Object.hasOwn(originalValues, property.name))
    .map((property) => assignment(doc, level, property));
  return select.length ? { type: 'u', table: level.dmCode, select, where: conditions(doc, level) } : null;
}

export function deleteOf(doc: StoredValues, level: DocumentSchema): DeleteQuery | null {
  return level.dmCode ? { type: 'd', table: level.dmCode, where: conditions(doc, level) } : null;
}

/**
 * Finds the row by its key as it was loaded; with optimistic locking only as long as nobody has changed what this level's
 * table has.
 */
function conditions(doc: StoredValues, level: DocumentSchema): QueryToken[] {
  const { optimisticLocking } = level;
  const compared = written(level).filter(
    (property) => property.pk || (optimisticLocking && isOwn(property, level) && property.isComparable()),
  );
  if (!compared.some(({ pk }) => pk)) {
    throw new Error(`Documents of ${level.className} have no key, so the database can't find them again`);
  }
  return compared.map((property) => {
    const field: ValueToken = { expr: columnOf(property, level), from: '' };
    const value = doc.getOriginalValue(property.name);
    if (value === null || value === undefined) return { expr: 'is null', p: [field] };
    return { expr: '=', p: [field, parameter(property, value)] };
  });
}
