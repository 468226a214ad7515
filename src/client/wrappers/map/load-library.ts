import { Client } from '../../runtime/namespace.ts';
import { settings } from '../../runtime/settings.ts';
import { useHostedMaps } from './hosted.ts';

/**
 * Loads the library that draws the maps: that of the hosted service when the script's address brings a key for it, else the
 * open one. What the frame loads on its request, the screen waits for as well.
 */
export function loadLibrary(address: string): void {
  const query = new URL(address).searchParams;
  const { mainFrame } = Client;
  const key = query.get('key');
  if (!key) {
    settings.map.tiles = query.get('tiles') || settings.map.tiles;
    mainFrame.loadRequirements({
      'objects/wrappers/map/map': { type: 'cs', name: 'map' },
      'objects/gmap/leaflet': { type: 'jc', name: 'leaflet' },
    });
    return;
  }
  useHostedMaps();
  const parameters = new URLSearchParams({
    libraries: 'places',
    callback: 'Client.callback',
    v: '3.31',
    key,
  });
  mainFrame.loadRequirements({ [`${settings.map.service}?${parameters}`]: { type: 'jc', name: 'GmapJS' } });
}
