import type { Element, PropertySet } from '../../runtime/element/element.ts';
import { joined } from '../kept.ts';

/**
 * How a widget takes `className` when classes of its own say how it is. In its table this comes last: the other properties
 * have set those classes by then.
 */
export const besideStates =
  (...states: string[]) =>
  ({ domObj }: Element, names: string | undefined, set: PropertySet): void => {
    set['className'] = joined(...states.filter((state) => domObj.classList.contains(state)), names);
  };
