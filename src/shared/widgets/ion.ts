import type { Common } from './common.ts';
import type { IonSpinner } from './ion/spinner.ts';

/** The mobile family. */
export interface IonWidgets {
  IonPage: Common;
  IonSpinner: IonSpinner;
}
