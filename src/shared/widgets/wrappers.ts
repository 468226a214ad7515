import type { Gmap } from './wrappers/gmap.ts';

/** Widgets over outside libraries. */
export interface WrapperWidgets {
  Gmap: Gmap;
}
