import { transPropMap } from '../../../../shared/wire/short-keys.ts';
import { kindOf } from '../../kind.ts';
import { excludedProp } from '../observe/changes.ts';
import type { RemElem } from '../rem-elem.ts';
import { bagOf } from './bag.ts';

const never = new Set([
  ...excludedProp,
  'id',
  'pid',
  'name',
  'class',
  'style',
  'animations',
  'acsRules',
  'cbmap',
  // Markup and addresses would run in the other clients' pages.
  'innerHTML',
  'outerHTML',
  'srcdoc',
  'src',
  'href',
  // Clients read these as other properties, as further elements, or as a whole update.
  ...Object.values(transPropMap),
  'children',
  'events',
  'params',
]);

/**
 * Properties that only one kind of widget may report: `exposed` makes hidden children count as visible, and a password field
 * whose `type` changes would send its value in clear.
 */
const reporters: Readonly<Record<string, string>> = { exposed: 'IonSplitPane', type: 'Gmap' };

/**
 * Whether a stranger's client may set a property. Anything else than a plain value of the widget stays out of its
 * reach: links, handlers, operations, and what would become markup on the other clients' screens.
 */
export function mayReport(element: RemElem, name: string): boolean {
  if (typeof name !== 'string' || never.has(name) || name.startsWith('on') || name in Object.prototype)
    return false;
  if (Object.hasOwn(reporters, name)) return reporters[name] === element.class;
  const now = bagOf(element)[name];
  return typeof now !== 'function' && kindOf(now) === undefined;
}
