import type {
  GeocoderResult,
  Gmap as Properties,
  GmapOperations,
  MarkerOptions,
  Point,
} from '../../../shared/widgets/wrappers/gmap.ts';
import { cleanMarkup } from '../../../web/clean-markup.ts';
import { Container } from '../../base/container/container.ts';
import type { PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { encodedId } from '../../runtime/page-ids.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { keepTouches } from '../../ui/keep-touches.ts';
import { later } from '../../runtime/element/owned.ts';
import { actAsButton } from '../../ui/reach.ts';
import { answer, changeOf, eventOf } from '../../ui/report.ts';
import {
  library,
  type LibraryMap,
  type MapState,
  type Options,
  type Question,
  type Shape,
} from './library.ts';
import { pathInView, placeOf, pointsOf } from './place.ts';

/** Milliseconds for which changes of the map are taken for the server's own; then those of the user are told. */
const quiet = 100;

/** How long the map service may take to answer. */
const patience = 15_000;

/** They come in this order, and only while there is a map. */
const properties: PropertyTable<Gmap, Properties> = {
  type(widget, type) {
    if (type) widget.set({ mapTypeId: type.toLowerCase() }, 'type');
  },
  zoom(widget, zoom) {
    const level = wholeOf(zoom);
    if (level) widget.set({ zoom: level }, 'zoom');
  },
  center(widget, position) {
    if (!position) return;
    const place = placeOf(position);
    if (typeof place === 'string') return widget.showAddress(place);
    if (!place) return;
    widget.sought = undefined;
    const { lat, lng } = widget.map!.state().center;
    if (typeof position === 'object' && place.lat === lat && place.lng === lng) return;
    widget.set({ center: place }, 'center');
    widget.updateAutoMarker();
  },
  visible(widget, visible, set) {
    set['visible'] = visible;
    if (visible) widget.resizeMap();
  },
  address(widget, address) {
    if (address && typeof address === 'string') widget.showAddress(address);
  },
  options(widget, options) {
    if (options) widget.set(options, 'type', 'zoom', 'center');
  },
  marker(widget, on) {
    widget.autoMarker = on;
    widget.updateAutoMarker();
  },
};

/** The whole part of a number or of a text with one. */
const wholeOf = (value: unknown): number | undefined => {
  const read = value === null || value === '' ? NaN : Math.trunc(Number(value));
  return Number.isNaN(read) ? undefined : read;
};

type Marker = Shape & { id: string | undefined };

/** A map, drawn by whichever library the page has loaded. */
export class Gmap extends Container implements Record<keyof GmapOperations, unknown> {
  /** Absent when no library has come, or when it refuses. */
  declare map?: LibraryMap;
  declare markerList: Marker[];
  declare polyLines: Map<string, Shape>;
  /** A plain marker stays at the centre. */
  declare autoMarker?: boolean;
  declare autoMarkerObject?: Shape | undefined;
  /** What the screen listens to. */
  declare listened: Set<string>;
  /** When the server last set each of them. */
  declare typeChangeTime: number;
  declare zoomChangeTime: number;
  declare centerChangeTime: number;
  /** Changes of the user that are about to be told. */
  declare reports: { [N in keyof MapState]?: () => void };
  /** The address on which the map will centre; a newer centre makes it void. */
  declare sought?: string | undefined;
  /** Set while a new layout waits and for 100 ms after it. */
  declare resizeTimerID?: (() => void) | undefined;

  override build(definition: WidgetDefinition): void {
    const { type, zoom, center, options, address, marker, ...rest } = definition;
    this.markerList = [];
    this.polyLines = new Map();
    this.reports = {};
    this.typeChangeTime = this.zoomChangeTime = this.centerChangeTime = 0;
    this.domObj = document.createElement('div');
    keepTouches(this.domObj);
    this.parent.appendChildObject(this, this.domObj);
    super.updateElement(rest); // the library asks how large the node is
    this.domObj.id = encodedId(this.id);
    this.attachEvents(definition.events);
    this.initMap({ type, zoom, center, options });
    this.updateElement({ address, marker });
    later(this, 200, () => this.resizeMap());
  }

  private initMap({ type, zoom, center, options }: Options): void {
    const place = placeOf(center);
    const open = library.opener();
    try {
      if (!open) throw new Error('No map library has loaded');
      const given = {
        gestureHandling: 'greedy',
        ...structuredClone(options as Options | undefined),
        zoom: wholeOf(zoom) ?? 8,
        mapTypeId: String(type || 'roadmap').toLowerCase(),
        center: typeof place === 'object' ? place : { lat: 0, lng: 0 },
      };
      this.map = open(this.domObj, given, {
        clicked: (point) => this.tell('onClick', point),
        changed: (name) => this.onMapChange(name),
        blank: (error) => this.notifyError('tiles', error),
      });
    } catch (error) {
      if (!open) Client.mainFrame.failures.push(error);
      later(this, 100, () => this.notifyError('initMap', error));
    }
    if (typeof place === 'string') this.showAddress(place);
  }

  override updateElement(set: PropertySet): void {
    this.attempt('updateElement', () => this.map && consume(this, set, properties));
    for (const name in properties) if (name !== 'visible') delete set[name]; // what an error has left
    super.updateElement(set);
  }

  /** Sets what the server wants; the user has no part in it. */
  set(options: Options, ...names: (keyof MapState)[]): void {
    for (const name of names) this[`${name}ChangeTime`] = Date.now();
    this.map?.setOptions(options);
  }

  // ---- What the server side hears ----

  /** The map's node is the library's: of all events only the own ones are told. */
  override attachEvents(names: string[] = []): void {
    this.listened = new Set(names);
  }

  private tell(id: string, content: unknown): void {
    if (this.listened.has(id)) Client.mainFrame.sendEvents([eventOf(this, id, content)]);
  }

  /** A map that is dragged changes with every frame; only where it comes to rest is told. */
  private onMapChange(name: keyof MapState): void {
    if (Date.now() - this[`${name}ChangeTime`] <= quiet) return;
    this.reports[name]?.();
    this.reports[name] = later(this, quiet, () => {
      const events = [changeOf(this, name, this.map!.state()[name])];
      if (this.listened.has('onChange')) events.push(eventOf(this, 'onChange'));
      Client.mainFrame.sendEvents(events);
    });
  }

  private notifyError(location: string, error: unknown): void {
    const { name, message } = error as Error;
    this.tell('onError', { location, name, message });
  }

  /** Runs what the library may refuse. */
  private attempt(location: string, work: () => void): void {
    try {
      work();
    } catch (error) {
      this.notifyError(location, error);
    }
  }

  // ---- Markers and lines ----

  addMarker(id: string | undefined, position?: unknown, options: MarkerOptions | string = {}): void {
    const place = placeOf(position);
    if (typeof place === 'string') this.locate(place, (point) => this.addMarker(id, point, options));
    if (typeof place !== 'object') return;
    const own = id === '' ? `M${Math.random()}` : id;
    const { infowindow, ...rest } = typeof options === 'string' ? { title: options } : (options ?? {});
    this.attempt('addMarker', () => {
      const shape = this.map?.addMarker(
        { ...rest, id: own, position: place },
        infowindow && { ...infowindow, content: this.infoContent(infowindow.content, own) },
        () => Client.mainFrame.sendEvents([eventOf(this, 'onClickMarker', own)]),
      );
      if (shape) this.markerList.push({ ...shape, id: own });
    });
  }

  /** Links without an address lead to the screen. */
  private infoContent(markup = '', target: string | undefined): HTMLElement {
    const content = document.createElement('div');
    content.append(cleanMarkup(markup));
    for (const link of content.querySelectorAll<HTMLElement>('a:not([href])')) {
      actAsButton(link);
      link.addEventListener('click', () => this.tell('onClick', { target }));
    }
    return content;
  }

  private markerOf(id: string): Marker | undefined {
    return id ? this.markerList.find((marker) => marker.id === id) : undefined; // not those without an id
  }
  removeMarker(id: string): void {
    const marker = this.markerOf(id);
    if (!marker) return;
    marker.remove();
    this.markerList.splice(this.markerList.indexOf(marker), 1);
  }
  deleteMarkers(): void {
    for (const marker of this.markerList.splice(0)) marker.remove();
  }
  setMarkerAnimation(id: string, animation?: string, timeout?: number): void {
    const marker = this.markerOf(id);
    marker?.set({ animation: animation ?? null });
    if (marker && timeout) later(this, timeout, () => marker.set({ animation: null }));
  }
  setMarkerIcon(id: string, icon: unknown): void {
    this.markerOf(id)?.set({ icon });
  }

  /** Keeps the plain marker where the server has put the centre. */
  updateAutoMarker(): void {
    const { autoMarkerObject: marker } = this;
    const position = this.map!.state().center;
    if (this.autoMarker && marker) marker.set({ position });
    else if (this.autoMarker) this.autoMarkerObject = this.map!.addMarker({ position }, undefined, () => {});
    else {
      marker?.remove();
      this.autoMarkerObject = undefined;
    }
  }

  polyLine({ id, path: given, setBounds, ...options }: Options): void {
    if (!id) return;
    const path = (given ?? []) as unknown[];
    this.attempt('polyLine', () => {
      const line = this.polyLines.get(id as string);
      if (!path.length) return line?.remove();
      const all = { ...options, path: pointsOf(path) };
      if (line) line.set(all);
      else if (this.map) this.polyLines.set(id as string, this.map.addLine(all));
      this.setBounds(pathInView(path, setBounds));
    });
  }

  setBounds(positions: unknown[]): void {
    const points = pointsOf(positions);
    if (!points.length) return;
    this.sought = undefined;
    this.map?.fit(points);
  }

  // ---- Layout ----

  resizeMap(): void {
    if (!this.map || this.resizeTimerID) return;
    this.resizeTimerID = later(this, 0, () => {
      this.attempt('resizeMap', () => {
        const { center, zoom } = this.map!.state();
        this.set({}, 'center', 'zoom');
        this.map!.resize();
        this.map!.setOptions({ center, zoom });
      });
      this.resizeTimerID = later(this, 100, () => (this.resizeTimerID = undefined));
    });
  }
  override onResize(event?: Event): void {
    this.resizeMap();
    super.onResize(event);
  }
  override visibilityChanged(visible: boolean): void {
    if (visible) this.resizeMap();
    super.visibilityChanged(visible);
  }

  // ---- Searching ----

  /** Centres on an address as soon as it is found. */
  showAddress(address: string): void {
    this.sought = address;
    this.locate(address, (center) => {
      if (this.sought !== address) return;
      this.sought = undefined;
      this.centerChangeTime = 0; // the server does not know the place, so it is told
      this.map!.setOptions({ center });
      this.updateAutoMarker();
    });
  }

  private locate(address: string, found: (point: Point) => void): void {
    this.ask('geocode', { address })
      .then((answer) => {
        const [first] = (plain(answer) ?? []) as GeocoderResult[];
        if (first) found(first.geometry.location);
      })
      .catch((error: unknown) => this.notifyError('decodeAddress', error));
  }

  private ask(question: Question, request: Options): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (!this.map) throw new Error('There is no map');
      const stop = later(this, patience, () => reject(new Error('The map service does not answer')));
      void this.map.ask(question, request).then(resolve, reject).finally(stop);
    });
  }

  /** Answers a question of the server side once, whatever comes of it, and gives the library's own answer. */
  private async answer(
    operation: string,
    cbId: string,
    empty: unknown,
    asking: () => Promise<unknown>,
  ): Promise<unknown> {
    let found: unknown;
    let res: unknown;
    try {
      found = await asking();
      res = plain(found);
    } catch (error) {
      this.notifyError(operation, error);
    }
    answer(this, cbId, res ?? empty);
    return found;
  }

  geocodeLocation(location: unknown, cbId: string): void {
    const place = placeOf(location);
    const request = typeof place === 'string' ? { address: place } : { location: place };
    void this.answer('geocodeLocation', cbId, [], () => this.ask('geocode', request));
  }
  nearbySearch(request: Options, cbId: string): void {
    void this.answer('nearbySearch', cbId, [], () => this.ask('nearby', located(request)));
  }
  getPlacePredictions(request: Options, cbId: string): void {
    void this.answer('getPlacePredictions', cbId, [], () => this.ask('places', located(request)));
  }
  getQueryPredictions(request: Options, cbId: string): void {
    void this.answer('getQueryPredictions', cbId, [], () => this.ask('queries', located(request)));
  }
  getDirections(given: Options, cbId: string): void {
    const { show, ...request } = given ?? {};
    const isAsked = show || request['origin'];
    const found = this.answer('getDirections', cbId, {}, async () => {
      if (!isAsked) return undefined;
      const waypoints = request['waypoints'] as Options[] | undefined;
      return this.ask('route', {
        travelMode: 'DRIVING',
        ...located(request),
        ...(waypoints && { waypoints: waypoints.map(located) }),
      });
    });
    void found.then((route) =>
      this.attempt('getDirections', () =>
        this.map?.showRoute(show && route, typeof show === 'object' ? (show as Options) : {}),
      ),
    );
  }
}
publish({ Gmap });

/** A copy without the library's own objects: every place in it is a plain point. */
const plain = (value: unknown): unknown =>
  value === undefined ? undefined : (JSON.parse(JSON.stringify(value)) as unknown);

/** A request whose places are such as the library takes. */
function located(request: Options): Options {
  const result = { ...request };
  for (const name of ['location', 'origin', 'destination']) {
    if (result[name]) result[name] = placeOf(result[name]);
  }
  return result;
}
