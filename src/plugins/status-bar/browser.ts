import { emulations } from '../../shared/bridge/emulation.ts';

/** Browsers show no status bar. */
class StatusBar {
  show(): void {}
  hide(): void {}
  setBackgroundColor(): void {}
  overlaysWebView(): void {}
}
emulations['StatusBar'] = StatusBar;
