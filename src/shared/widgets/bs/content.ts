import type { Button } from '../base/simple.ts';
import type { BSCommon } from './common.ts';

export interface BSText extends BSCommon {
  /** The kind of page node; "span" when nothing is said. */
  tag: string;
  /** Classes of the kit, such as "text-muted". */
  txtStyle: string;
}

export interface BSButton extends Omit<Button, keyof BSCommon>, BSCommon {
  /** "default", "primary", "success", "info", "warning", "danger" or "link". */
  btnstyle: string;
  /** "lg", "sm" or "xs". */
  height: string;
  /** It takes the whole width. */
  block: boolean;
  active: boolean;
  /** In a drop-down: a part of its own opens the menu. */
  split: boolean;
  /** A press turns it on or off. That stays in the page. */
  toggleable: boolean;
  /** "submit" sends the form around it. */
  type: 'button' | 'submit' | 'reset';
}

export interface BSIcon extends BSCommon {
  /** A name of the kit's icon font, or all classes of the icon. */
  icon: string;
}

/** A coloured message in the page. */
export interface BSAlert extends BSCommon {
  /** "success", "info", "warning" or "danger"; "info" when nothing is said. */
  type: string;
  /** The user may close it. */
  dismissible: boolean;
}

export interface BSProgress extends BSCommon {
  /** Percents. */
  value: number;
  /** "success", "info", "warning" or "danger". */
  type: string;
  /** It says its value. */
  hasLabel: boolean;
  striped: boolean;
  /** Its stripes move. */
  active: boolean;
}

export interface BSPanel extends BSCommon {
  /** "default", "primary", "success", "info", "warning" or "danger". */
  type: string;
  /** A press on the heading hides the body, or shows it. That stays in the page. */
  collapsible: boolean;
  collapsed: boolean;
}

export interface BSPanelSection extends BSCommon {
  type: 'heading' | 'body' | 'footer';
}

/** An inset box. */
export interface BSWell extends BSCommon {
  /** "well-lg" or "well-sm". */
  height: string;
}
