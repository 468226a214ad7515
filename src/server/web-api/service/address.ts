/** What an address of the web API asks for. Texts are decoded; `raw` is an option as it was written, for messages. */
export interface ApiAddress {
  /** The last part of a class's name, or that with "__" and a method of the class. */
  resource: string;
  /** One literal without a name, or one for each named property. */
  key?: { name?: string; literal: string }[];
  /** Behind the key: "Collection" or "Namespace.method". */
  step?: string;
  options: { name: string; value: string; raw: string }[];
}

const decoded = (text: string): string => decodeURIComponent(text.replaceAll('+', ' '));

const literal = "(?:'(?:[^']|'')*'|[^',()=]+)";
const path = new RegExp(
  `^(\\w+)(?:\\((${literal}|\\w+=${literal}(?:,\\w+=${literal})*)\\))?(?:/([\\w.]+))?$`,
);
const pair = new RegExp(`(?:(\\w+)=)?(${literal})(?:,|$)`, 'g');

/** Reads the part behind the app's name. The query is cut before it is decoded, since its values may hold "&". */
export function parseAddress(url: string): ApiAddress {
  const [place = '', ...query] = url.split('?');
  const found = path.exec(decoded(place));
  if (!found) throw new Error(`"${place}" is no address of the web API`);
  const [, resource = '', key, step] = found;
  const options = query.join('?').split('&').filter(Boolean);
  return {
    resource,
    ...(key === undefined ? {} : { key: [...key.matchAll(pair)].map(keyPart) }),
    ...(step ? { step } : {}),
    options: options.map((raw) => {
      const [name = '', ...value] = raw.split('=');
      return { name: decoded(name), value: decoded(value.join('=')), raw: decoded(raw) };
    }),
  };
}

const keyPart = ([, name, value = '']: RegExpExecArray): { name?: string; literal: string } =>
  name ? { name, literal: value } : { literal: value };
