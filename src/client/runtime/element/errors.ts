import type { Element } from './element.ts';

export function setError(element: Element, message: string | undefined, _fromServer?: boolean): void {
  element.errorMessage = message;
}
export function checkError(_element: Element, _final?: boolean): void {}
export function drawErrorPopup(_element: Element): void {}
export function closePopup(_element: Element): void {}
export function addTooltip(_element: Element, _text: string): void {}
export function getTestProperties(_element: Element): unknown {
  return undefined;
}
