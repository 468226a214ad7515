import type { Point } from '../../../shared/widgets/wrappers/gmap.ts';
import { library, type LibraryMap, type MapEvents, type Options, type Question } from './library.ts';

/** Maps of the hosted service. These are the parts of its library that we use. */

interface Drawn {
  setOptions(options: Options): void;
  setMap(map: object | null): void;
  addListener(event: string, listener: () => void): void;
}
interface HostedMap {
  getCenter(): { toJSON(): Point };
  getZoom(): number;
  getMapTypeId(): string;
  setOptions(options: Options): void;
  fitBounds(bounds: object): void;
  addListener(event: string, listener: (event: { latLng: { toJSON(): Point } }) => void): void;
}
type Search<Names extends string> = new (
  map?: object,
) => Record<Names, (request: Options, done: (result: unknown, status?: string) => void) => unknown>;
interface HostedLibrary {
  Map: new (node: HTMLElement, options: Options) => HostedMap;
  Marker: new (options: Options) => Drawn;
  Polyline: new (options: Options) => Drawn;
  InfoWindow: new (options: Options) => { open(map: object, anchor: object): void; close(): void };
  LatLngBounds: new () => { extend(point: Point): void };
  Animation: { DROP: unknown; BOUNCE: unknown };
  event: { trigger(source: object, event: string): void };
  Geocoder: Search<'geocode'>;
  DirectionsService: Search<'route'>;
  DirectionsRenderer: new () => Drawn & { setDirections(route: unknown): void };
  places: {
    PlacesService: Search<'nearbySearch'>;
    AutocompleteService: Search<'getPlacePredictions' | 'getQueryPredictions'>;
  };
}

const loaded = (): HostedLibrary | undefined =>
  (globalThis as unknown as { google?: { maps?: HostedLibrary } }).google?.maps;

/** Answers with a result or without one; anything else is a failure of the service. */
const answered = new Set([undefined, 'OK', 'ZERO_RESULTS', 'NOT_FOUND']);

function openHostedMap(node: HTMLElement, options: Options, events: MapEvents): LibraryMap {
  const maps = loaded()!;
  const map = new maps.Map(node, options);
  map.addListener('click', ({ latLng }) => events.clicked(latLng.toJSON()));
  map.addListener('center_changed', () => events.changed('center'));
  map.addListener('zoom_changed', () => events.changed('zoom'));
  map.addListener('maptypeid_changed', () => events.changed('type'));

  const animations = new Map<unknown, unknown>([
    ['drop', maps.Animation.DROP],
    ['bounce', maps.Animation.BOUNCE],
  ]);
  const drawn = (given: Options): Options => {
    const { animation } = given;
    return { ...given, map, ...(animations.has(animation) && { animation: animations.get(animation) }) };
  };

  // Each is made when it is needed first.
  let geocoder: InstanceType<HostedLibrary['Geocoder']> | undefined;
  let directions: InstanceType<HostedLibrary['DirectionsService']> | undefined;
  let places: InstanceType<HostedLibrary['places']['PlacesService']> | undefined;
  let predictions: InstanceType<HostedLibrary['places']['AutocompleteService']> | undefined;
  let renderer: InstanceType<HostedLibrary['DirectionsRenderer']> | undefined;
  const predicting = () => (predictions ??= new maps.places.AutocompleteService());

  type Ask = (request: Options, done: (result: unknown, status?: string) => void) => unknown;
  const asking: Record<Question, Ask> = {
    geocode: (request, done) => (geocoder ??= new maps.Geocoder()).geocode(request, done),
    route: (request, done) => (directions ??= new maps.DirectionsService()).route(request, done),
    nearby: (request, done) => (places ??= new maps.places.PlacesService(map)).nearbySearch(request, done),
    places: (request, done) => predicting().getPlacePredictions(request, done),
    queries: (request, done) => predicting().getQueryPredictions(request, done),
  };

  return {
    state: () => ({ center: map.getCenter().toJSON(), zoom: map.getZoom(), type: map.getMapTypeId() }),
    setOptions: (given) => map.setOptions(given),
    fit(points) {
      const bounds = new maps.LatLngBounds();
      for (const point of points) bounds.extend(point);
      map.fitBounds(bounds);
    },
    resize: () => maps.event.trigger(map, 'resize'),
    addMarker(given, infoWindow, clicked) {
      const marker = new maps.Marker(drawn(given));
      const info = infoWindow && new maps.InfoWindow(infoWindow);
      marker.addListener('click', () => {
        info?.open(map, marker);
        clicked();
      });
      return {
        set: (changed) => marker.setOptions(drawn(changed)),
        remove() {
          info?.close();
          marker.setMap(null);
        },
      };
    },
    addLine(given) {
      const line = new maps.Polyline(drawn(given));
      return { set: (changed) => line.setOptions(drawn(changed)), remove: () => line.setMap(null) };
    },
    ask: (question, request) =>
      new Promise((resolve, reject) => {
        // Besides calling back, newer versions give a promise, which fails when nothing is found.
        const promise = asking[question](request, (result, status) => {
          if (answered.has(status)) resolve(result);
          else reject(new Error(`The map service answered ${status}`));
        });
        Promise.resolve(promise).catch(() => {});
      }),
    showRoute(route, given) {
      if (!route) return renderer?.setMap(null);
      renderer ??= new maps.DirectionsRenderer();
      renderer.setOptions(given);
      renderer.setMap(map);
      renderer.setDirections(route);
    },
  };
}

export function useHostedMaps(): void {
  library.opener = () => loaded() && openHostedMap;
}
