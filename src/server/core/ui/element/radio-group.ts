import type { Child, RemElem } from '../rem-elem.ts';
import { bagOf } from './bag.ts';

/** The radio buttons that go off when this one goes on: the page doesn't tell it of them. */
export function turnedOffBy(element: RemElem): RemElem[] {
  const { type, group } = bagOf(element);
  if (type !== 'radio' || !group) return [];
  const all: RemElem[] = [];
  for (const child of element.view.elements as Child[]) child['allElements']?.(all);
  return all.filter((other) => {
    const { type: kind, group: own, checked } = bagOf(other);
    return other.id !== element.id && kind === 'radio' && own === group && checked;
  });
}
