import { XMLParser } from 'fast-xml-parser';
import type { Waiting } from '../../shared/coroutine.ts';
import { publish } from '../core/namespace.ts';

/**
 * XML text as plain records and back. The one key of the outer record names the root element. Each child is a list under
 * its tag's name, "$" holds the attributes, "_" the text beside either; an element with a text alone is that text.
 */
export class Xml {
  /** Reads a text. The app is not used; the options are the parser's own. */
  // oxlint-disable-next-line require-yield -- a waiting method, since its callers wait for it
  static *parse(_app: unknown, text: string, options?: object): Waiting<Record<string, unknown>> {
    const parser = new XMLParser({
      attributesGroupName: '$',
      attributeNamePrefix: '',
      textNodeName: '_',
      ignoreAttributes: false,
      parseTagValue: false,
      parseAttributeValue: false,
      ignoreDeclaration: true,
      ignorePiTags: true,
      htmlEntities: true,
      trimValues: false,
      isArray: (_name, _path, _isLeaf, isAttribute) => !isAttribute,
      // Blanks count inside a text, not between two tags.
      tagValueProcessor: (_name, value, _path, _hasAttributes, isLeaf) =>
        isLeaf || value.trim() ? value : '',
      ...options,
    });
    // The parser keeps a byte-order mark, and blanks before a processing instruction, as a text beside the root.
    const { _: beside, ...outermost } = parser.parse(text, true) as Record<string, unknown>;
    const [root, ...more] = Object.entries(outermost);
    const elements = [root?.[1]].flat();
    if (!root || more.length || elements.length !== 1) throw new Error('An XML text has one root element');
    return { [root[0]]: elements[0] };
  }

  /** Writes a record; with `headless` without the XML declaration. */
  static stringify(_app: unknown, record: object, options?: { headless?: boolean }): string {
    const [root, ...more] = Object.entries(record);
    if (!root || more.length)
      throw new Error('The record of an XML text has one key, the name of its root element');
    const declaration = '<?xml version="1.0" encoding="UTF-8"?>\n';
    return (options?.headless ? '' : declaration) + element(...root);
  }
}
publish('Xml', Xml);

function element(name: string, value: unknown): string {
  if (Array.isArray(value)) return value.map((one) => element(name, one)).join('');
  let attributes = '';
  let content = '';
  if (!isRecord(value)) content = encode(value);
  else {
    for (const [key, part] of Object.entries(value)) {
      if (key === '$') attributes = attributesOf(part as object);
      else content += key === '_' ? encode(part) : element(key, part);
    }
  }
  const start = `<${checked(name)}${attributes}`;
  return content ? `${start}>${content}</${name}>` : `${start}/>`;
}

const attributesOf = (values: object): string =>
  Object.entries(values)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => ` ${checked(name)}="${encode(value)}"`)
    .join('');

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !(value instanceof Date);

function checked(name: string): string {
  if (!/^[\p{L}_:][\p{L}\p{N}_:.-]*$/u.test(name)) throw new Error(`"${name}" cannot be an XML name`);
  return name;
}

/** Line breaks and tabs need references, else a reader turns those of an attribute into blanks. */
function encode(value: unknown): string {
  const text = value instanceof Date ? value.toISOString() : String(value ?? '');
  // XML has no way to write the other control characters, and one of them would make the whole text unreadable.
  // oxlint-disable-next-line no-control-regex
  const writable = text.replace(/[\0-\x08\x0B\x0C\x0E-\x1F\uFFFE\uFFFF]/g, '');
  return writable.replace(
    /[&<>"\t\n\r]/g,
    (character) => references[character] ?? `&#${character.charCodeAt(0)};`,
  );
}

const references: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
