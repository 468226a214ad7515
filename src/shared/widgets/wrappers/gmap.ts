import type { Waiting } from '../../coroutine.ts';
import type { Common } from '../common.ts';

export interface Point {
  lat: number;
  lng: number;
}

/** A point, a record with one in `latLng`, the JSON text of either, or an address. */
export type Position = string | { lat: number | null; lng: number | null } | { latLng: Point };

/** Records of the map library, which pass through unchanged. */
export type LibraryOptions = Readonly<Record<string, unknown>>;

/** A map with markers, lines and routes. */
export interface Gmap extends Common {
  /** "ROADMAP", "SATELLITE", "TERRAIN" or "HYBRID", in any case. */
  type: string;
  zoom: number;
  center: Position;
  /** Is looked up, and the map centres on it. */
  address: string;
  options: LibraryOptions;
  /** Keeps a plain marker at the centre. */
  marker: boolean;
}

/** What the event "onClick" tells: the place on the map, or the marker whose info window has the link. */
export type MapClick = Point | { target: string };

/** What the event "onError" tells: the operation that failed, and why. */
export interface MapFailure {
  location: string;
  /** "NoService": the map is drawn without the hosted service, so nothing can be searched. */
  name: string;
  message: string;
}

export interface MarkerOptions extends LibraryOptions {
  title?: string;
  draggable?: boolean;
  animation?: 'drop' | 'bounce';
  /**
   * Opens with a click on the marker. The content is markup for people; a click on an `<a>` without an address raises the
   * map's "onClick" with the marker's id as target.
   */
  infowindow?: LibraryOptions & { content: string };
}

export interface Polyline extends LibraryOptions {
  id: string;
  /** An empty one hides the line. */
  path?: Position[];
  /** Shows the whole line, or the points between two places in the path. */
  setBounds?: boolean | [first: number, last: number];
}

export interface GeocoderResult {
  formatted_address: string;
  geometry: { location: Point };
  [field: string]: unknown;
}

interface Prediction {
  description: string;
  [field: string]: unknown;
}

interface SearchRequest extends LibraryOptions {
  location?: Position;
}
interface PredictionRequest extends SearchRequest {
  input: string;
}

interface RouteRequest extends LibraryOptions {
  origin?: Position;
  destination?: Position;
  waypoints?: { location: Position }[];
  /** Draws the route; a record says how. */
  show?: boolean | LibraryOptions;
}

/** Every question is answered: with an empty list or record when nothing was found or nobody could be asked. */
export interface GmapOperations {
  /** The id of the empty text becomes one of its own. An address is looked up first. */
  addMarker(id: string | undefined, position?: Position, options?: MarkerOptions | string): void;
  removeMarker(id: string): void;
  deleteMarkers(): void;
  /** Without an animation the marker comes to rest; after `timeout` milliseconds it does so by itself. */
  setMarkerAnimation(id: string, animation?: string, timeout?: number): void;
  setMarkerIcon(id: string, icon: string | LibraryOptions): void;
  polyLine(line: Polyline): void;
  setBounds(positions: Position[]): void;
  /** Fits the map to its place on the screen, after that has changed. */
  resizeMap(): void;
  geocodeLocation(location: Position): Waiting<GeocoderResult[]>;
  nearbySearch(request: SearchRequest): Waiting<LibraryOptions[]>;
  getDirections(request: RouteRequest): Waiting<LibraryOptions>;
  getPlacePredictions(request: PredictionRequest): Waiting<Prediction[]>;
  getQueryPredictions(request: PredictionRequest): Waiting<Prediction[]>;
}
