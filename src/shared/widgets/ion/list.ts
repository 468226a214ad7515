import type { ValueListEntry } from '../../value-list.ts';
import type { Container } from '../base/container.ts';
import type { Common } from '../common.ts';

/** Rows, one below the other. */
export interface IonList extends Container {
  noLines: boolean;
  /** Stands apart from the edges. */
  inset: boolean;
  /** The list groups rows inside another one. */
  itemGroup: boolean;
  /** The radio buttons in the list exclude each other; `value` is that of the checked one. */
  radioGroup: boolean;
  value: unknown;
  /** Pulling the content down asks for new data with "onRefresh". Given once, with its texts, which are markup. */
  refresher: boolean;
  refreshText: string;
  pullText: string;
}

export interface IonItem extends Container {
  type: 'default' | 'button' | 'header' | 'divider';
  /** Stays at the top while the rows below it scroll. */
  sticky: boolean;
  /** The name of a theme colour. */
  color: string;
  /** The arrow at the end of a row that leads somewhere; buttons have one unless "none" is said. */
  detail: 'none' | 'push' | '';
  /** Long texts take several lines. */
  wrapText: boolean;
}

/**
 * A command as an entry of a value list, or under the names that widgets used before: of each pair or row the first that is
 * there counts.
 */
export interface SwipeCommand extends Partial<Omit<ValueListEntry, 's'>> {
  img?: string;
  icon?: string;
  name?: string;
  label?: string;
  code?: string | number;
  cmd?: string | number;
  /** Style declarations, or words: a colour's name, "default" for what a long slide does, any class. */
  s?: string | Record<string, string>;
  style?: string | Record<string, string>;
  class?: string;
  cls?: string;
  className?: string;
}

/** Commands beside a row, uncovered by sliding it. A chosen one is told by its code with "onSwipeSelected". */
export interface IonSwipe extends Common {
  /** Any other value puts the commands out of reach. */
  side: 'left' | 'right' | '';
  /** The row goes back after a command; on when nothing is said. */
  autoClose: boolean;
  /** A long press on the row offers the commands too; when nothing is said, only in the "md" look. */
  longPress: boolean;
  /** "only" leaves out the texts. */
  iconPosition: 'left' | 'top' | 'only' | '';
  commands: SwipeCommand[];
}
