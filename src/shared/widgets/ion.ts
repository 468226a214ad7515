import type { Common } from './common.ts';

/** The mobile family. */
export interface IonWidgets {
  IonPage: Common;
}
