import * as leaflet from 'leaflet';
import type { Point } from '../../../shared/widgets/wrappers/gmap.ts';
import { abs } from '../../runtime/addresses.ts';
import { settings } from '../../runtime/settings.ts';
import { words } from '../../runtime/words.ts';
import { library, type LibraryMap, type MapEvents, type Options, type Shape } from './library.ts';

/** Maps drawn from tiles, without a service that could find anything. Of the options they know those that we use. */

const still = { animate: false };

leaflet.Control.Zoom.mergeOptions({ zoomInTitle: words.zoomIn, zoomOutTitle: words.zoomOut });

const pointOf = (place: leaflet.LatLng): Point => {
  const { lat, lng } = place.wrap(); // whoever pans around the world comes back to the same places
  return { lat, lng };
};

function openTileMap(node: HTMLElement, options: Options, events: MapEvents): LibraryMap {
  const { center, zoom } = options as { center: Point; zoom: number };
  let type = String(options['mapTypeId']);
  const map = leaflet.map(node, { center, zoom, trackResize: false });
  map.attributionControl.setPrefix(false);
  const { tiles, credit } = settings.map;
  // Without the page's origin some tile servers refuse to answer.
  const referrerPolicy = 'strict-origin-when-cross-origin';
  const layer = leaflet.tileLayer(tiles, { maxZoom: 19, attribution: credit, referrerPolicy }).addTo(map);
  let isBlank = true;
  layer.once('tileload', () => (isBlank = false));
  // Comes once there is an answer for each tile in view.
  layer.once('load', () => isBlank && events.blank(new Error(`No tiles come from ${tiles}`)));

  const setOptions = (given: Options): void => {
    const { center: to = map.getCenter(), zoom: level = map.getZoom() } = given as Partial<typeof options>;
    if ('center' in given || 'zoom' in given) map.setView(to as Point, level as number, still);
    if (given['disableDefaultUI'] === true) map.zoomControl.remove();
    if (given['disableDefaultUI'] === false) map.zoomControl.addTo(map);
    const { mapTypeId = type } = given;
    if (mapTypeId === type) return;
    type = String(mapTypeId); // there is one kind of tiles for all
    events.changed('type');
  };
  setOptions({ ...options, center, zoom });

  let known = map.getCenter();
  map.on('moveend', () => {
    const now = map.getCenter();
    if (!now.equals(known)) events.changed('center');
    known = now;
  });
  map.on('zoomend', () => events.changed('zoom'));
  map.on('click', ({ latlng }) => events.clicked(pointOf(latlng)));

  return {
    state: () => ({ center: pointOf(map.getCenter()), zoom: map.getZoom(), type }),
    setOptions,
    fit: (points) => void map.fitBounds(leaflet.latLngBounds(points), still),
    resize: () => void map.invalidateSize({ pan: false }),
    addMarker: (given, infoWindow, clicked) => addMarker(map, given, infoWindow, clicked),
    addLine: (given) => addLine(map, given),
    ask() {
      const error = new Error('Nothing can be searched: there is no key for the map service');
      return Promise.reject(Object.assign(error, { name: 'NoService' }));
    },
    showRoute() {},
  };
}

function addMarker(
  map: leaflet.Map,
  options: Options,
  infoWindow: Options | undefined,
  clicked: () => void,
): Shape {
  const { position, title, draggable } = options as { position: Point; title?: string; draggable?: boolean };
  const info = infoWindow?.['content'] as HTMLElement | undefined;
  const picture = document.createElement('div');
  picture.role = 'img';
  picture.ariaLabel = title || info?.textContent || words.place;
  const icon = leaflet.divIcon({ className: 'map-marker', html: picture, iconSize: [0, 0] });
  const marker = leaflet.marker(position, { icon, title: title ?? '', draggable: draggable ?? false });
  const popup = info && leaflet.popup({ autoClose: false, closeOnClick: false }).setContent(info);
  if (popup) marker.bindPopup(popup).off('click keypress'); // a second click would close it
  const open = (): void => {
    if (popup) popup.options.offset = [0, -picture.offsetHeight];
    marker.openPopup();
    const close = popup?.getElement()?.querySelector('.leaflet-popup-close-button');
    if (close) close.ariaLabel = words.close;
    clicked();
  };
  marker.on('click', open).on('keypress', ({ originalEvent: { key } }) => {
    if (key === 'Enter' || key === ' ') open();
  });
  const set = (changed: Options): void => {
    if ('position' in changed) marker.setLatLng(changed['position'] as Point);
    if ('icon' in changed) picture.replaceChildren(pictureOf(changed['icon']));
    if ('animation' in changed) picture.className = `map-${String(changed['animation'])}`;
    marker.addTo(map);
  };
  set({ icon: undefined, ...options });
  return { set, remove: () => void marker.remove() };
}

/** The address of an image, a record with one, or the usual pin. */
function pictureOf(icon: unknown): Node {
  const address = typeof icon === 'string' ? icon : (icon as { url?: string } | null | undefined)?.url;
  const image = document.createElement(address ? 'img' : 'span');
  image.className = address ? '' : 'map-pin';
  if (address) (image as HTMLImageElement).src = abs(address);
  return image;
}

function addLine(map: leaflet.Map, options: Options): Shape {
  const line = leaflet.polyline([]);
  const set = (changed: Options): void => {
    const style = {
      color: changed['strokeColor'],
      weight: changed['strokeWeight'],
      opacity: changed['strokeOpacity'],
    };
    const given = Object.entries(style).filter(([, value]) => value !== undefined);
    line.setStyle(Object.fromEntries(given) as leaflet.PathOptions);
    line.setLatLngs(changed['path'] as Point[]).addTo(map);
  };
  set(options);
  return { set, remove: () => void line.remove() };
}

library.opener = () => openTileMap;
