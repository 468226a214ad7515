import type { Container } from '../base/container.ts';
import type { Link } from '../base/simple.ts';
import type { MDCommon } from './common.ts';

/** Panels, and a bar of links that show them, the first link the first panel. The choice stays in the page. */
export interface MDTab extends Container, MDCommon {}

export interface MDTabBar extends Container, MDCommon {}

export interface MDTabPanel extends Container, MDCommon {
  /** It shows first. */
  default: boolean;
}

export interface MDDataTable extends Container, MDCommon {
  /** Each row has a box to tick. What is ticked stays in the page. */
  selectable: boolean;
}

export interface MDTableSection extends Container {
  type: 'head' | 'body' | 'foot';
}

export interface MDTableRow extends Container {}

export interface MDTableCell extends Container, MDCommon {
  /** Its text begins at the left. */
  nonNumeric: boolean;
}

export interface MDText extends MDCommon {
  /** "title", "spacer", "icon", "logo", "heading", or the kind of page node. */
  type: string;
  /** A small text at its corner. */
  badge: string | number;
}

/** A link of the navigation, or a tab. A tab without an address shows the panel at its place. */
export interface MDLink extends Link, MDCommon {}
