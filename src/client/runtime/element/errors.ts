import { widgetClass } from '../namespace.ts';
import type { Element } from './element.ts';

/** Error texts, the popup that shows them at the focused element, and tooltips. */

/** The value of the widget's page node, when it has one. That of a checkbox is whether it is checked. */
function valueOf({ domObj }: Element): unknown {
  const { type, checked, value } = domObj as HTMLInputElement;
  return type === 'checkbox' || type === 'radio' ? checked : value;
}

export function setError(element: Element, message = '', fromServer?: boolean): void {
  element.domObj.classList.toggle('element-invalid', message !== '');
  if (!message) element.errorPopup?.close();
  element.errorMessage = message;
  if (fromServer) element.srvError = message ? { message, value: valueOf(element) } : undefined;
}

/** While the user types, the server's error shows only at the value for which it was set; `final` says that he is done. */
export function checkError(element: Element, final?: boolean): void {
  const { srvError } = element;
  if (srvError && srvError.value === valueOf(element)) element.setError(srvError.message);
  else if (final) element.setError(validationOf(element), true);
  else element.setError('');
}

/** What the page itself finds wrong with the value. */
const validationOf = ({ domObj }: Element): string => (domObj as HTMLInputElement).validationMessage ?? '';

interface Dialog extends Element {
  positionElement(): void;
}

export function drawErrorPopup(element: Element): void {
  const text = validationOf(element) || element.errorMessage;
  const Dialog = widgetClass('Dialog');
  if (!text || !Dialog) return;
  const options = { ref: { id: element.id, whisker: true } };
  const popup = new Dialog({ id: `${element.id}-error`, options }, element, element.view) as Dialog;
  popup.domObj.classList.add('error-popup');
  const image = document.createElement('div');
  image.className = 'error-popup-img';
  const message = document.createElement('div');
  message.textContent = text;
  popup.domObj.append(image, message);
  popup.positionElement();
  element.errorPopup = popup;
}

export function closePopup(element: Element): void {
  element.errorPopup?.close();
  element.errorPopup = undefined;
}

export interface Tooltip {
  text: string;
  /** "top", "bottom", "left", "right", or two of them as "top-left". */
  position?: string;
  /** "error", "warning", "info" or "success". */
  style?: string;
  /** "small", "medium" or "large". */
  size?: string;
  always?: boolean;
  rounded?: boolean | 'false';
  animate?: boolean | 'false';
  bounce?: boolean;
}

const isOff = (flag: boolean | 'false' | undefined): boolean => flag === false || flag === 'false';

/** The tooltip's style sheet draws what the node's label and these classes say. */
export function addTooltip({ domObj }: Element, tooltip?: string | Tooltip | false): void {
  domObj.classList.remove(...[...domObj.classList].filter((name) => name.startsWith('hint--')));
  if (!tooltip) {
    domObj.removeAttribute('aria-label');
    return;
  }
  const { text, position = 'top', ...look } = typeof tooltip === 'string' ? { text: tooltip } : tooltip;
  const words = [position, look.style, look.size];
  if (look.always) words.push('always');
  if (!isOff(look.rounded)) words.push('rounded');
  if (isOff(look.animate)) words.push('no-animate');
  if (look.bounce) words.push('bounce');
  domObj.setAttribute('aria-label', text);
  domObj.classList.add(...words.filter(Boolean).map((word) => `hint--${word}`));
}

export const testProperties = [
  'innerText',
  'innerHTML',
  'value',
  'src',
  'visible',
  'className',
  'disabled',
  'enabled',
  'style',
] as const;
