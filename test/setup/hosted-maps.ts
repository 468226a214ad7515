/**
 * Stands in for the page library of the hosted map service, with the classes that we use of it. Tests see what was drawn and
 * act as the user.
 */

type Values = Record<string, any>;
type Done = (result: unknown, status: string) => void;

class LatLng {
  readonly place: Values;
  constructor(place: Values) {
    if (typeof place?.['lat'] !== 'number') throw new Error('not a LatLng');
    this.place = place;
  }
  lat = (): number => this.place['lat'];
  lng = (): number => this.place['lng'];
  toJSON = (): Values => ({ ...this.place });
}

const drawn: Shape[] = [];

/** Something with options that tells of their changes. */
class Shape {
  readonly kind: string;
  readonly listeners: [string, (event?: unknown) => void][] = [];
  readonly values: Values = {};
  constructor(options: Values = {}) {
    this.kind = new.target.name;
    this.setOptions(options);
    drawn.push(this);
  }
  setOptions(options: Values): void {
    for (const [name, value] of Object.entries(options)) {
      this.values[name] = value;
      this.fire(`${name.toLowerCase()}_changed`);
    }
  }
  setMap(map: unknown): void {
    this.values['map'] = map;
  }
  addListener(name: string, listener: () => void): void {
    this.listeners.push([name, listener]);
  }
  fire(name: string, event?: unknown): void {
    for (const [known, listener] of this.listeners) if (known === name) listener(event);
  }
}

class Map extends Shape {
  constructor(node: HTMLElement, options: Values) {
    if (options['refuse']) throw new Error('refused');
    super(options);
    node.textContent = 'map';
  }
  getCenter(): LatLng {
    return new LatLng(this.values['center']);
  }
  getZoom(): number {
    return this.values['zoom'];
  }
  getMapTypeId(): string {
    return this.values['mapTypeId'];
  }
  fitBounds({ points }: Bounds): void {
    this.values['fitted'] = points;
  }
}
class Marker extends Shape {}
class Polyline extends Shape {}
class DirectionsRenderer extends Shape {
  setDirections(route: unknown): void {
    this.values['route'] = route;
  }
}
class InfoWindow extends Shape {
  open(map: Map): void {
    this.setMap(map);
    document.body.append(this.values['content']);
  }
  close(): void {
    this.setMap(null);
  }
}
class Bounds {
  readonly points: unknown[] = [];
  extend = (point: unknown): void => void this.points.push(point);
}

const requests: Values[] = [];
const rome = { lat: 41.9, lng: 12.5 };
const found = [{ formatted_address: 'Roma RM, Italia', geometry: { location: new LatLng(rome) } }];

/** What is asked for says how the answer is to be. */
function answer(request: Values, done: Done): void {
  requests.push(request);
  const text = JSON.stringify(request);
  if (text.includes('refused')) throw new Error('Invalid request');
  if (text.includes('silent')) return;
  const wait = text.includes('slow') ? 100 : 5;
  if (text.includes('nowhere')) setTimeout(done, wait, null, 'ZERO_RESULTS');
  else if (text.includes('denied')) setTimeout(done, wait, null, 'REQUEST_DENIED');
  else setTimeout(done, wait, found, 'OK');
}
class Service {
  geocode = answer;
  route = answer;
  nearbySearch = answer;
  getPlacePredictions = answer;
  getQueryPredictions = answer;
}

const maps = {
  Map,
  Marker,
  Polyline,
  InfoWindow,
  DirectionsRenderer,
  LatLngBounds: Bounds,
  Animation: { DROP: 2, BOUNCE: 1 },
  event: { trigger: (shape: Shape, name: string) => shape.fire(name) },
  Geocoder: Service,
  DirectionsService: Service,
  places: { PlacesService: Service, AutocompleteService: Service },
  /** For the tests: all shapes ever made, and what was asked. */
  drawn,
  requests,
};
Object.assign(globalThis, { google: { maps } });

declare global {
  var google: { maps: typeof maps };
}

const { callback } = Object.fromEntries(
  new URL((document.currentScript as HTMLScriptElement).src).searchParams,
);
if (callback !== 'Client.callback') throw new Error(`Unexpected callback ${callback}`);
setTimeout(() => (Client['callback'] as () => void)(), 50);
