import { shorten, transPropMap } from '../../../../shared/wire/short-keys.ts';
import { isOffline } from '../../host.ts';
import { kindOf, type Kind } from '../../kind.ts';
import { firstValue } from '../../text/style-values.ts';
import { handleParameters } from '../element/style-parameters.ts';
import { bagOf } from '../element/bag.ts';
import type { RemElem } from '../rem-elem.ts';
import { rawOf, type Change } from './interception.ts';

/** Turns noticed changes of an element into its "updateElement" command. */

/** Properties that never reach a client. */
export const excludedProp = new Set([
  'app',
  'elements',
  'view',
  'sendChg',
  'require',
  'parent',
  'row',
  'obs',
  'dataMap',
  'clid',
  'group',
  'definedProperties',
]);

const internal = new Set([...excludedProp, 'acsRules', 'cbmap']);

/** What a screen may hang on an element for its own use. Rows and documents hold what no client may see. */
const unsent = new Set<Kind | undefined>([
  'element',
  'view',
  'datamap',
  'collection',
  'row',
  'document',
  'session',
  'database',
]);

export const isSent = (name: string, value: unknown): boolean =>
  typeof value !== 'function' &&
  !internal.has(name) &&
  (typeof value !== 'object' || !unsent.has(kindOf(value)));

/** The newest update that an element made and that still waits for its sending; its style may join it. */
let last: { element: RemElem; content: Record<string, unknown> } | undefined;

export function forgetLastUpdate(): void {
  last = undefined;
}

/** Sends the element's changed properties. */
export function sendChanges(element: RemElem, changes: Change[]): void {
  const content: Record<string, unknown> = {};
  let filled = false;
  for (const { name } of changes) {
    if (name === 'style') replaceStyle(element);
    const value = bagOf(element)[name];
    if (!element.sendChg || !isSent(name, value)) continue;
    content[isOffline() ? name : shorten(transPropMap, name)] =
      name === 'value' ? element.sanitizeValue(value) : value;
    filled = true;
  }
  const { clid } = element;
  if (clid) delete rawOf(element).clid;
  if (!filled) return;
  const echoes = clid && echoesOf(element, clid);
  if (echoes) content['clid'] = echoes;
  last = { element, content };
  element.app.sendCommands([{ obj: element.id, id: 'updateElement', cnt: content }]);
}

/** A whole style in place of the old one travels as text. */
function replaceStyle(element: RemElem): void {
  const raw = rawOf(element) as { style: unknown };
  let style = raw.style;
  if (typeof style === 'string') {
    try {
      style = JSON.parse(style) as unknown;
    } catch {
      return; // CSS text goes as it is
    }
  }
  if (typeof style !== 'object' || style === null) return;
  handleParameters(element.app, style as Record<string, unknown>);
  raw.style = JSON.stringify(style);
}

/** The properties that still hold what a client has set, with that client's id: it knows them already. */
function echoesOf(
  element: RemElem,
  marks: Record<string, { id: string; v: unknown }>,
): Record<string, string> | undefined {
  const echoes: Record<string, string> = {};
  for (const [name, { id, v }] of Object.entries(marks))
    if (sameValue(bagOf(element)[name], v)) echoes[name] = id;
  return Object.keys(echoes).length ? echoes : undefined;
}

function sameValue(now: unknown, sent: unknown): boolean {
  if (typeof now !== 'object' || now === null) return now === sent;
  const other = sent as Record<string, unknown> | null | undefined;
  return Object.entries(now).every(([name, value]) => value === other?.[name]);
}

/** Sends the element's changed style entries, with its changed properties when they still wait. */
export function sendStyleChanges(element: RemElem, changes: Change[]): void {
  if (!element.sendChg) return;
  const { app } = element;
  const style: Record<string, unknown> = {};
  let filled = false;
  for (const { name, object } of changes) {
    const sent = isOffline() ? deviceName(element, name) : app.findStylePropValue(name, true);
    if (sent === undefined) continue;
    style[sent] = deviceValue(element, (object as Record<string, unknown>)[name]);
    filled = true;
  }
  if (!filled) return;
  const key = isOffline() ? 'style' : 's';
  if (last?.element === element) last.content[key] = style;
  else app.sendCommands([{ obj: element.id, id: 'updateElement', cnt: { [key]: style } }]);
}

function deviceName({ app }: RemElem, name: string): string {
  const own = app.style[name];
  return (own && firstValue(own, app.device)) ?? name;
}

/** A value that names a parameter of the style map or, before that, of the theme. */
function deviceValue({ app }: RemElem, value: unknown): unknown {
  if (typeof value !== 'string') return value;
  const parameter = Object.hasOwn(app.theme, value) ? app.theme[value] : app.style[value];
  return (typeof parameter === 'string' && firstValue(parameter, app.device)) || value;
}
