import type { Container } from '../base/container.ts';

/** How the buttons of a tab bar arrange icon and title. */
export type TabsLayout = 'icon-top' | 'icon-bottom' | 'icon-left' | 'icon-right' | 'icon-hide' | 'title-hide';

/** Shows one of its pages at a time, and a bar with a button for each. It fills the screen, so each page has its own header. */
export interface IonTabs extends Omit<Container, 'layout'> {
  /** The index among the pages; the first when nothing is said. */
  selectedPage: number;
  /** Where the bar stands. */
  placement: 'top' | 'bottom';
  layout: TabsLayout | '';
  color: string;
}

/** A page of tabs with its button: it holds an `IonPage`, as a screen does. One without content is only a button. */
export interface IonTab extends Container {
  title: string;
  icon: string;
  /** Shown in a corner of the button; the empty text takes it away. */
  badge: string | number;
  /** "danger" when nothing is said. */
  badgecolor: string;
  disabled: boolean;
}
