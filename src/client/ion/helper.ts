import { Client } from '../runtime/namespace.ts';
import { hapticFeedback } from './haptics.ts';
import { getIconClass } from './icons.ts';
import { isInput } from './is-input.ts';
import * as keyboard from './keyboard.ts';
import { registerPointerEvents } from './pointer.ts';
import { createActionSheet } from './popups/action-sheet.ts';
import { createAlertSearchbar, itemMatches } from './popups/alert-filter.ts';
import { createAlert } from './popups/alert.ts';
import { hasPopup } from './popups/frame.ts';
import { setLoading } from './popups/loading.ts';
import { createMenu } from './popups/menu.ts';
import { createToast } from './popups/toast.ts';
import * as press from './press.ts';
import { createSpinner } from './spinner-shapes.ts';
import { updateCssRules } from './theme/apply.ts';
import { bulkCSSUpdateExtra, bulkCSSUpdateIOS } from './theme/rules-ios.ts';
import { shadeRGBColor } from './theme/shades.ts';

/** What scripts that come later find as `IonHelper` of `Client`. Widgets of the family import the functions themselves. */
export const IonHelper = {
  createAlert,
  createAlertSearchbar,
  itemMatches,
  createActionSheet,
  createToast,
  setLoading,
  createMenu,
  hasPopup,
  registerClickListener: press.registerClickListener,
  activate: press.activate,
  click: press.click,
  registerPointerEvents,
  getIconClass,
  hapticFeedback,
  createSpinner,
  isInput,
  onChangeKeyboardVisibility: keyboard.onChangeKeyboardVisibility,
  findLayer: keyboard.findLayer,
  findContent: keyboard.findContent,
  triggerPositionContent: keyboard.triggerPositionContent,
  needsPadding: keyboard.needsPadding,
  updateCssRules,
  shadeRGBColor,
  bulkCSSUpdateIOS,
  bulkCSSUpdateExtra,
};
Client['IonHelper'] = IonHelper;
