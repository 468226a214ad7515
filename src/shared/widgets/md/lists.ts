import type { Container } from '../base/container.ts';
import type { MDCommon } from './common.ts';

export interface MDList extends Container, MDCommon {}

export interface MDListItem extends Container, MDCommon {
  /** Room for 2 or 3 lines; for one when nothing is said. */
  rows: number;
}

export interface MDListContent extends Container, MDCommon {
  /** "info" stands over a secondary action. Below the first line is a "sub-title" in items of 2 rows, a "text" in those of 3. */
  type: 'primary' | 'secondary' | 'info' | 'text' | 'sub-title';
}

/** What else can be done with an item, at its right: an icon, or any widget. */
export interface MDListAction extends Container, MDCommon {}

export interface MDListIcon extends MDCommon {
  type: 'icon' | 'avatar';
}

/** Opens when the widget before it is pressed. */
export interface MDMenu extends MDCommon {
  /** Where it stands at that widget, and at which side they meet; below and left when nothing is said. */
  position: 'bottom-left' | 'bottom-right' | 'top-left' | 'top-right' | 'unaligned' | '';
}

export interface MDMenuItem extends MDCommon {
  disabled: boolean;
}

export interface MDMenuOperations {
  /** Opens the menu as a press on the widget before it does; what it may be given is the event of another press. */
  show(event?: object): void;
  hide(): void;
}
