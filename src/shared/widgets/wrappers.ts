import type { Common } from './common.ts';
import type { Gmap } from './wrappers/gmap.ts';
import type { IndexScrollbar } from './wrappers/index-scrollbar.ts';
import type { Interactable } from './wrappers/interactable.ts';
import type { NoUiSlider } from './wrappers/no-ui-slider.ts';
import type { ProgressBar } from './wrappers/progress-bar.ts';
import type { QrCode } from './wrappers/qr-code.ts';
import type { ScrollContainer } from './wrappers/scroll-container.ts';
import type { SignaturePad } from './wrappers/signature-pad.ts';
import type { Swiper } from './wrappers/swiper.ts';
import type { Switch } from './wrappers/switch.ts';

/** Widgets over outside libraries. */
export interface WrapperWidgets {
  Gmap: Gmap;
  IndexScrollbar: IndexScrollbar;
  Interactable: Interactable;
  NoUiSlider: NoUiSlider;
  ProgressBar: ProgressBar;
  QRCode: QrCode;
  /** A yellow text on red, to see that files of widgets load. */
  RedSpan: Common;
  ScrollContainer: ScrollContainer;
  SignaturePad: SignaturePad;
  Swiper: Swiper;
  Switch: Switch;
}
