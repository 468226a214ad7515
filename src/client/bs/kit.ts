import jquery from 'jquery';
import '../wrappers/jquery.ts'; // the kit looks for it on the page
import 'bootstrap';

/** The scripts of the grid kit. The widgets hand it nodes, never ids: what it looks up by an id must be a CSS name. */

interface Plugins {
  tooltip(command?: 'destroy'): void;
  popover(command?: 'destroy'): void;
}

const kit = (node: HTMLElement): Plugins => jquery(node) as Plugins;

/** What the kit shows beside a node when somebody points at it or presses it; it reads the node's attributes. */
export type Hint = 'tooltip' | 'popover';

export const startHint = (node: HTMLElement, hint: Hint): void => kit(node)[hint]();

export const endHint = (node: HTMLElement, hint: Hint): void => kit(node)[hint]('destroy');
