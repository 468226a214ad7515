/** The identity of a document as one text: its class and its key. Messages name documents by it. */

export interface Identity {
  className: string;
  /** The key's values in the order of the class. */
  pks: unknown[];
}

interface NamedClass {
  readonly className: string;
  readonly package?: string;
}

function fieldOf(value: unknown): string {
  if (value === null || value === undefined) return '';
  const plain = value instanceof Date ? value.toISOString() : value;
  return typeof plain === 'string' ? `"${plain.replaceAll('"', '""')}"` : String(plain);
}

export function writeDNA({ className, package: origin }: NamedClass, pks: readonly unknown[]): string {
  const name = className.replace('.', '$');
  return [origin ? `${origin}.${name}` : name, ...pks].map(fieldOf).join();
}

/** One field: a text in quotes, in which two stand for one, or what reaches to the next comma. */
const field = /"((?:[^"]|"")*)"(?=,|$)|([^",]*)(?=,|$)/y;

export function parseDNA(dna: string): Identity {
  const fields: unknown[] = [];
  let place = 0;
  do {
    field.lastIndex = place;
    const found = field.exec(dna);
    if (!found) throw new Error(`Not the identity of a document: ${dna}`);
    fields.push(found[1] === undefined ? valueOf(found[2]!, dna) : found[1].replaceAll('""', '"'));
    place = field.lastIndex + 1;
  } while (place <= dna.length);
  const [name, ...pks] = fields;
  if (typeof name !== 'string' || !name) throw new Error(`The identity of a document names no class: ${dna}`);
  return { className: classNameIn(name), pks };
}

function valueOf(text: string, dna: string): unknown {
  if (text === '') return null;
  if (text === 'true' || text === 'false') return text === 'true';
  const number = Number(text);
  if (Number.isNaN(number) || text !== text.trim()) throw new Error(`Not the identity of a document: ${dna}`);
  return number;
}

function classNameIn(name: string): string {
  if (name.indexOf('$') < 1) return name;
  const dot = name.lastIndexOf('.');
  return name.slice(dot > 0 ? dot + 1 : 0).replace('$', '.');
}
