import type { Requirements } from '../wire/element-config.ts';

/** What a screen with a video call needs loaded. */
export const callRequirements: Requirements = {
  'objects/base/webrtc': { type: 'jc', name: 'Webrtc' },
  'objects/base/peer': { type: 'jc', name: 'Peer' },
};

/** What a screen with widgets of the mobile family needs loaded, in this order. */
export const ionRequirements: Requirements = {
  'objects/ion/kit-$ionPlatform': { type: 'cs', name: 'ion-kit' },
  'objects/ion/ion-$ionPlatform': { type: 'jc', name: 'ion-platform' },
  'objects/ion/ion': { type: 'jc', name: 'ion' },
};

/**
 * What a screen with a map needs loaded. The theme parameter `gmapKey`, "key=" and a key of the hosted map service, decides on
 * the library: without a key the map is drawn from tiles. `mapTiles`, "tiles=" and an encoded address, says from which.
 */
export const mapRequirements: Requirements = {
  'objects/gmap/library.js?$gmapKey&$mapTiles': { type: 'jc', name: 'GmapJS' },
  'objects/gmap/gmap': { type: 'jc', name: 'GmapAdapter' },
};
