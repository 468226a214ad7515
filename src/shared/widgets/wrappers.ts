import type { Common } from './common.ts';
import type { Calendar } from './wrappers/calendar.ts';
import type { ChartJs } from './wrappers/chart-js.ts';
import type { ChatView } from './wrappers/chat-view.ts';
import type { ColorPicker } from './wrappers/color-picker.ts';
import type { DropZone } from './wrappers/drop-zone.ts';
import type { Gmap } from './wrappers/gmap.ts';
import type { GoogleCharts } from './wrappers/google-charts.ts';
import type { HtmlEditor } from './wrappers/html-editor.ts';
import type { IndexScrollbar } from './wrappers/index-scrollbar.ts';
import type { Interactable } from './wrappers/interactable.ts';
import type { NoUiSlider } from './wrappers/no-ui-slider.ts';
import type { ProgressBar } from './wrappers/progress-bar.ts';
import type { QrCode } from './wrappers/qr-code.ts';
import type { ScrollContainer } from './wrappers/scroll-container.ts';
import type { SignaturePad } from './wrappers/signature-pad.ts';
import type { StripeButton } from './wrappers/stripe-button.ts';
import type { Swiper } from './wrappers/swiper.ts';
import type { Switch } from './wrappers/switch.ts';

/** Widgets over outside libraries. */
export interface WrapperWidgets {
  Calendar: Calendar;
  ChartJs: ChartJs;
  ChatView: ChatView;
  /** A field whose time is picked on a clock. */
  ClockPicker: Common & { value: string; disabled: boolean };
  ColorPicker: ColorPicker;
  DropZone: DropZone;
  Gmap: Gmap;
  GoogleCharts: GoogleCharts;
  HtmlEditor: HtmlEditor;
  IndexScrollbar: IndexScrollbar;
  Interactable: Interactable;
  NoUiSlider: NoUiSlider;
  ProgressBar: ProgressBar;
  QRCode: QrCode;
  /** A yellow text on red, to see that files of widgets load. */
  RedSpan: Common;
  ScrollContainer: ScrollContainer;
  SignaturePad: SignaturePad;
  StripeButton: StripeButton;
  Swiper: Swiper;
  Switch: Switch;
}
