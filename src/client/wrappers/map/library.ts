import type { Point } from '../../../shared/widgets/wrappers/gmap.ts';

/** What the map widget needs of a map library. */

/** Options in the hosted library's words, which screens use for either library. */
export type Options = Record<string, unknown>;

export interface MapState {
  center: Point;
  zoom: number;
  type: string;
}

export interface MapEvents {
  clicked(point: Point): void;
  /** Told of every change, whoever made it. */
  changed(name: keyof MapState): void;
  /** There is nothing to see but markers. */
  blank(error: Error): void;
}

/** A marker or a line. */
export interface Shape {
  /** Changes it, and shows it again when it was taken off the map. */
  set(options: Options): void;
  remove(): void;
}

export type Question = 'geocode' | 'nearby' | 'route' | 'places' | 'queries';

export interface LibraryMap {
  state(): MapState;
  /** `center`, `zoom` and `mapTypeId` are options like the others. */
  setOptions(options: Options): void;
  fit(points: Point[]): void;
  /** Its node has another size. */
  resize(): void;
  /** A click on the marker opens the info window, if there is one. */
  addMarker(options: Options, infoWindow: Options | undefined, clicked: () => void): Shape;
  addLine(options: Options): Shape;
  /** Asks the service behind the map. Nothing found is no error. */
  ask(question: Question, request: Options): Promise<unknown>;
  /** Shows the answer to a "route", or takes the last one off the map. */
  showRoute(route: unknown, options: Options): void;
}

export type OpenMap = (node: HTMLElement, options: Options, events: MapEvents) => LibraryMap;

/** The library that the page has loaded sets how it opens a map; until then there is none. */
export const library: { opener(): OpenMap | undefined } = { opener: () => undefined };
