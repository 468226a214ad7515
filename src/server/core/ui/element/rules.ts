import { isDataMap, kindOf } from '../../kind.ts';
import { rawOf } from '../observe/interception.ts';
import type { Rule } from '../rules/parse.ts';
import type { Child, RemElem } from '../rem-elem.ts';
import type { View } from '../view.ts';
import { bagOf } from './bag.ts';

/** Properties that a rule sheet holds at its own value, whatever the app assigns. */

export interface Frozen {
  /** The object that holds the property: the element, the view, or a record below the view. */
  holder: object;
  name: string;
  /** The value before the rule. */
  value: unknown;
}

/** Sets a property as a rule says: a default once, any other value for as long as the rules stand. */
export function applyRule(
  frozen: Frozen[],
  holder: object,
  name: string,
  { value, default: once }: Rule,
): void {
  if (once) {
    bagOf(holder)[name] = value;
    return;
  }
  frozen.push({ holder, name, value: bagOf(holder)[name] });
  useSetter(holder, name, value);
  // A read-only property would make the app's assignments fail; they are to be ignored.
  Object.defineProperty(holder, name, { configurable: true, enumerable: true, get: () => value, set() {} });
}

/** Gives every held property back its value from before the first rule. */
export function release(frozen: Frozen[]): void {
  for (const { holder, name, value } of frozen.splice(0).reverse()) {
    if (useSetter(holder, name, value)) continue;
    Object.defineProperty(holder, name, { configurable: true, enumerable: true, writable: true, value });
  }
}

/** Assigns past what a rule has put in front of the class's own setter, such as a view's `visible`. False without one. */
function useSetter(holder: object, name: string, value: unknown): boolean {
  if (!(name in (Object.getPrototypeOf(holder) ?? {}))) return false;
  delete bagOf(holder)[name];
  bagOf(holder)[name] = value;
  return true;
}

/** Behind a symbol, as it is no property of the element's. */
const models = Symbol('models');

interface Parent {
  elements?: Child[];
  /** What lists have taken out to copy it for their rows and groups. */
  [models]?: Child[];
}

/** Lets rules reach a template where it has stood, and with it the copies to come. */
export function keepModel(parent: object, template: Child): void {
  const kept = ((rawOf(parent) as Parent)[models] ??= []);
  if (!kept.includes(template)) kept.push(template);
}

/** What stands below an element or a view as far as rules go. */
export function partsOf(parent: object): Child[] {
  const { elements = [], [models]: kept } = rawOf(parent) as Parent;
  return kept ? [...elements, ...kept] : elements;
}

export function applyRules(element: RemElem): void {
  const { acsRules, definedProperties } = rawOf(element);
  for (const name in acsRules) applyRule(definedProperties, element, name, acsRules[name]!);
  for (const child of partsOf(element)) {
    const kind = kindOf(child);
    if (kind === 'element') applyRules(child as unknown as RemElem);
    else if (kind === 'view') child['applyRules']();
  }
}

/** Forgets the rules of an element or a view, and of all that stands below it. */
export function clearRules(holder: RemElem | View): void {
  release(holder.definedProperties);
  holder.acsRules = undefined;
  for (const child of partsOf(holder)) {
    const part = kindOf(child) === 'view' ? (child as unknown as View) : withRules(child);
    if (part) clearRules(part);
  }
}

/** Gives the views below a holder their rules, the innermost first: those of a view around another one win, as when they are built. */
export function applySheets(holder: RemElem | View): void {
  for (const child of partsOf(holder)) {
    const kind = kindOf(child);
    if (kind === 'element' || kind === 'view') applySheets(child as unknown as RemElem | View);
  }
  if (kindOf(holder) === 'view') holder.app.acs.applyRules(holder as View);
}

/** The element that carries a child's rules: a data map's template stands for the data map. */
export function withRules(child: Child): RemElem | undefined {
  const element: unknown = isDataMap(child) ? child['template'] : child;
  return kindOf(element) === 'element' ? (element as RemElem) : undefined;
}
