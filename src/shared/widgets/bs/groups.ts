import type { BSCommon } from './common.ts';

export interface BSGroup extends BSCommon {
  /** A group of buttons when nothing is said. */
  type:
    | ''
    /** A row of groups of buttons. */
    | 'tb'
    /** Buttons of which several can be on, or one. Which they are stays in the page. */
    | 'btn-check'
    | 'btn-radio'
    /** A field with what stands at its sides. */
    | 'input'
    | 'list'
    | 'medialist'
    | 'mediaitem'
    | 'mediabody'
    /** Panels of which one is open. */
    | 'panel'
    | 'modalheader'
    | 'modalbody'
    | 'modalfooter';
  vertical: boolean;
  /** The size of what it holds: "lg", "sm" or "xs". */
  height: string;
  /** Its buttons share the whole width. */
  justified: boolean;
}

/** What stands at the side of a field. */
export interface BSAddon extends BSCommon {
  type: string;
}

export interface BSListItem extends BSCommon {
  active: boolean;
  disabled: boolean;
  /** "success", "info", "warning" or "danger". */
  itemStyle: string;
}

/** The picture of a media item. */
export interface BSMediaObject extends BSCommon {
  halign: 'left' | 'right';
  valign: 'top' | 'middle' | 'bottom';
  src: string;
}

/**
 * A dialog over the page. When the user dismisses it, the screen closes that has it as an element of its own; in another
 * element it only hides, and `visible` says so.
 */
export interface BSModal extends BSCommon {
  /** "lg" or "sm". */
  width: string;
  /** A cross in its header. */
  closeButton: boolean;
}
