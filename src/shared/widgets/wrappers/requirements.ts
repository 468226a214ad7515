import type { Requirements } from '../../wire/element-config.ts';
import type { WrapperWidgets } from '../wrappers.ts';

const script = (name: string): Requirements => ({ [`objects/wrappers/${name}.js`]: { type: 'jc', name } });

/** A widget's sheet, which lies where its source does, and its script. */
const files = (name: string, folder = ''): Requirements => ({
  [`objects/wrappers/${folder}${name}.css`]: { type: 'cs', name },
  ...script(name),
});

/** Some libraries are plugins of jQuery, which therefore comes first. */
const jquery = script('jquery');

/** What a screen needs loaded for a widget over an outside library. Pages that show none don't carry this list. */
export const wrapperRequirements = {
  Calendar: { ...jquery, ...files('calendar', 'calendar/') },
  ChartJs: files('chart-js', 'chart/'),
  ChatView: script('chat-view'),
  ClockPicker: { ...jquery, ...files('clock-picker') },
  ColorPicker: files('color-picker', 'colour/'),
  DropZone: files('drop-zone', 'drop-zone/'),
  GoogleCharts: script('google-charts'),
  HtmlEditor: { ...jquery, ...files('html-editor', 'html-editor/') },
  IndexScrollbar: files('index-scrollbar'),
  Interactable: script('interactable'),
  NoUiSlider: files('no-ui-slider'),
  ProgressBar: script('progress-bar'),
  QRCode: script('qr-code'),
  RedSpan: script('red-span'),
  ScrollContainer: files('scroll-container', 'scroll/'),
  SignaturePad: files('signature-pad'),
  StripeButton: {
    'https://checkout.stripe.com/checkout.js': { type: 'jc', name: 'checkout' },
    ...script('stripe-button'),
  },
  Swiper: files('swiper', 'carousel/'),
  Switch: files('switch'),
} satisfies { [K in keyof WrapperWidgets]?: Requirements };
