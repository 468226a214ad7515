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
  'type', // a password field that is none any more would send its value in clear
  'style',
  'innerHTML',
  'animations',
  'acsRules',
  'cbmap',
]);

/** `exposed` makes hidden children count as visible, so only the widget that measures it may report it. */
const reportsExposure = new Set(['IonSplitPane']);

/**
 * Whether a stranger's client may set a property. Anything else than a plain value of the widget stays out of its
 * reach: links, handlers, operations, and what would become markup on the other clients' screens.
 */
export function mayReport(element: RemElem, name: string): boolean {
  if (typeof name !== 'string' || never.has(name) || name.startsWith('on') || name in Object.prototype)
    return false;
  if (name === 'exposed') return reportsExposure.has(element.class);
  const now = bagOf(element)[name];
  return typeof now !== 'function' && kindOf(now) === undefined;
}
