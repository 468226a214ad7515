import type { Requirements } from '../wire/element-config.ts';
import type { WrapperWidgets } from './wrappers.ts';

/** What a screen with a video call needs loaded. */
export const callRequirements: Requirements = {
  'objects/base/webrtc': { type: 'jc', name: 'Webrtc' },
  'objects/base/peer': { type: 'jc', name: 'Peer' },
};

/** What a screen with widgets of the mobile family needs loaded, in this order. */
export const ionRequirements: Requirements = {
  'objects/ion/family': { type: 'cs', name: 'ion-family' },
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

const script = (name: string): Requirements => ({ [`objects/wrappers/${name}.js`]: { type: 'jc', name } });

/** A widget's sheet, which lies where its source does, and its script. */
const files = (name: string, folder = ''): Requirements => ({
  [`objects/wrappers/${folder}${name}.css`]: { type: 'cs', name },
  ...script(name),
});

/** What a screen needs loaded for a widget over an outside library. */
export const wrapperRequirements = {
  IndexScrollbar: files('index-scrollbar'),
  Interactable: script('interactable'),
  NoUiSlider: files('no-ui-slider'),
  ProgressBar: script('progress-bar'),
  QRCode: script('qr-code'),
  RedSpan: script('red-span'),
  ScrollContainer: files('scroll-container', 'scroll/'),
  SignaturePad: files('signature-pad'),
  Swiper: files('swiper', 'carousel/'),
  Switch: files('switch'),
} satisfies { [K in keyof WrapperWidgets]?: Requirements };
