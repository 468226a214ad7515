import type { ChangeCallback } from '../observe/interception.ts';
import { Observer } from '../observe/observer.ts';
import type { RemElem } from '../rem-elem.ts';

/** What elements compute from other objects: the other object may outlive the element, so the element ends it. */
const formulas = new WeakMap<RemElem, (() => void)[]>();

export function keepFormula(element: RemElem, observed: object, compute: ChangeCallback): void {
  const update: ChangeCallback = (changes) => {
    compute(changes);
    Observer.markObservers(); // in a page the result is a change that a further look finds
  };
  Observer.observe(observed, update);
  const ends = formulas.get(element) ?? [];
  formulas.set(element, [...ends, () => Observer.unobserve(observed, update)]);
}

export function dropFormulas(element: RemElem): void {
  for (const end of formulas.get(element) ?? []) end();
  formulas.delete(element);
}
