import type { Element, PropertySet } from '../runtime/element/element.ts';

type Handlers<N extends string> = Record<N, (widget: Element, value: any, set: PropertySet) => void>;

const handlers = <N extends string>(names: N[], apply: (widget: Element, set: PropertySet) => void) =>
  Object.fromEntries(
    names.map((name) => [
      name,
      (widget: Element, value: unknown, set: PropertySet): void => {
        Reflect.set(widget, name, value);
        apply(widget, set);
      },
    ]),
  ) as Handlers<N>;

/** Properties that a widget only remembers. */
export const kept = <N extends string>(...names: N[]): Handlers<N> => handlers(names, () => {});

/** A widget whose class names come from several properties. */
interface Styled {
  classes(): string;
}

/** These properties: `className` and more. They go into a table as they stand here, `className` first. */
export const styling = <N extends string>(...names: N[]): Handlers<N | 'className'> =>
  handlers<N | 'className'>(['className', ...names], (widget, set) => {
    set['className'] = (widget as unknown as Styled).classes();
  });

/** Class names of which some may be missing. */
export const joined = (...names: unknown[]): string => names.filter(Boolean).join(' ');
