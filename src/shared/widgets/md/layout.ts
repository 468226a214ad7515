import type { Container } from '../base/container.ts';
import type { MDCommon } from './common.ts';

/** The page's frame: a header, a drawer at the side and the content. */
export interface MDLayout extends Container, MDCommon {
  /** The drawer always shows where the screen is wide. */
  fixedDrawer: boolean;
  /** The header also shows on small screens. */
  fixedHeader: boolean;
  /** The tabs share the header's width. */
  fixedTabs: boolean;
}

export interface MDHeader extends Container, MDCommon {
  /** It scrolls with the content. */
  scroll: boolean;
  /** It becomes lower once the content has scrolled. */
  waterfall: boolean;
  /** Without a colour of its own. */
  trasparent: boolean;
  /** Without a shadow. */
  seamed: boolean;
  menuIcon: boolean;
}

export interface MDHeaderRow extends Container, MDCommon {
  /** Its links show the sections of the main content, the first link the first section. The choice stays in the page. */
  tabBar: boolean;
}

export interface MDNavigation extends Container, MDCommon {}

export interface MDContent extends Container, MDCommon {
  /** The kind of page node follows the first one. */
  type: 'main' | 'section' | 'grid' | '';
  /** A grid without gaps. */
  nospacing: boolean;
  /** The section that shows first. */
  default: boolean;
}

/** Columns of a grid, which has 12 on a desktop, 8 on a tablet and 4 on a phone. */
export interface MDCell extends Container, MDCommon {
  cols: number | string;
  desktopCols: number | string;
  tabletCols: number | string;
  phoneCols: number | string;
  hideDesktop: boolean;
  hideTablet: boolean;
  hidePhone: boolean;
  verticalAlign: 'top' | 'middle' | 'bottom' | 'stretch' | '';
}

export interface MDDrawer extends Container, MDCommon {}

export interface MDDrawerOperations {
  show(open: boolean): void;
}
