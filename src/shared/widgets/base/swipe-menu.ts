import type { Container } from './container.ts';

/** A command beside a row. Entries of value lists fit, and each part may go under other names too. */
export interface SwipeCommand {
  /** The name; or `name`, `label`. */
  n?: string;
  /** What is told when it is chosen; or `code`, `cmd`. */
  v?: unknown;
  /** An icon; or `img`, `icon`. */
  src?: string;
  /** Class names, style declarations, or a record of styles; or `style`, `class`, `cls`, `className`. */
  s?: string | Record<string, string>;
  [otherName: string]: unknown;
}

/** Commands that a drag to the left uncovers behind a row of a list. The row is its parent. */
export interface SwipeMenu extends Container {
  commands: readonly SwipeCommand[];
  /** The name of the command that a quick swipe over the row stands for. */
  default: string;
  swipeMenuOpen: boolean;
}
