import type { BaseWidgets } from './base.ts';
import type { BSWidgets } from './bs.ts';
import type { IonWidgets } from './ion.ts';
import type { MDWidgets } from './md.ts';
import type { WrapperWidgets } from './wrappers.ts';

/**
 * What each widget takes, by class name: read by the screens of the server side and by the widgets themselves. Each
 * family has a file of its own.
 */
export interface Widgets extends BaseWidgets, IonWidgets, WrapperWidgets, BSWidgets, MDWidgets {}
