import type { Waiting } from '../coroutine.ts';

/** What the server side can ask of some widgets, beside what every element can do. */
export interface WidgetOperations {
  /** Shows the options that hold the text; `setFocus` lets the user type at once. */
  IonAutoComplete: { openCombo(filter?: string, setFocus?: boolean): void };
  /** Finds its place between the bars of the page anew. */
  IonContent: { positionContent(): void };
  /** The data for which the list was pulled have come. */
  IonList: { refreshCompleted(): void };
  IonSplitPane: { isExposed(): Waiting<boolean> };
  /** Uncovers the commands of the row, or covers them again. */
  IonSwipe: { show(open: boolean): void };
}

/** The same at run time; true where the widget answers. */
export const widgetOperations: {
  readonly [K in keyof WidgetOperations]: { readonly [O in keyof WidgetOperations[K]]: boolean };
} = {
  IonAutoComplete: { openCombo: false },
  IonContent: { positionContent: false },
  IonList: { refreshCompleted: false },
  IonSplitPane: { isExposed: true },
  IonSwipe: { show: false },
};
