import type { Container } from './container.ts';

/** Shows one of its children at a time. An animation with the trigger "change" plays between two of them. */
export interface AltContainer extends Container {
  /** The index of the child that shows. */
  selectedPage: number;
}
