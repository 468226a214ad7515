import { listen, rawOf, unlisten, type Change } from '../observe/interception.ts';
import { Observer } from '../observe/observer.ts';
import { RemElem } from '../rem-elem.ts';

/** The elements whose changes are sent. */
const observed = new WeakSet<object>();

export const isObserved = (element: RemElem): boolean => observed.has(rawOf(element));

/** Has every change of the element and of its style sent, in the way that the process uses. */
export function observeElement(element: RemElem): void {
  const changed = (changes: Change[]): void => element.handleChanges(changes);
  const styleChanged = (changes: Change[]): void => element.handleStyleChanges(changes);
  observed.add(rawOf(element));
  if (RemElem.useProxy) {
    listen(element, changed);
    listen(element.style, styleChanged);
  } else {
    Observer.observe(element, changed);
    Observer.observe(element.style, styleChanged);
  }
}

export function forgetElement(element: RemElem): void {
  observed.delete(rawOf(element));
  for (const object of [element, element.style]) {
    if (RemElem.useProxy) unlisten(object);
    else Observer.deleteObservers(object);
  }
}
