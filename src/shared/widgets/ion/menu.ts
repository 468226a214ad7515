import type { Container } from '../base/container.ts';

/** The side menu. The user can open and close it too, so a screen that acts on that listens to "onVisibilityChange". */
export interface IonMenu extends Container {
  /** "reveal" moves the page away from over the menu. */
  type: 'overlay' | 'reveal';
}

/** Shows its first child beside the others where there is room for both. */
export interface IonSplitPane extends Container {
  /** The width from which there is: "xs", "sm", "md", "lg", "xl", "never", or a number of px. */
  when: string | number;
  /** Told by the widget: the first child shows beside the others. */
  exposed: boolean;
  /** px */
  sidePaneMaxWidth: number;
}
