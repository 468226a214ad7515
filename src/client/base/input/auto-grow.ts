import { later, owned } from '../../runtime/element/owned.ts';
import type { Input } from './input.ts';

/** A text area that is as high as its text. */
export interface Growing {
  fit(): void;
  stop(): void;
}

export function autoGrow(field: Input): Growing {
  const area = field.domObj as HTMLTextAreaElement;
  const onInput = (): void => fit(area);
  area.addEventListener('input', onInput);
  later(field, 0, onInput); // the other properties have come by then
  return { fit: onInput, stop: owned(field, () => area.removeEventListener('input', onInput)) };
}

/** A hidden area has no height; it is measured when it shows. */
function fit(area: HTMLTextAreaElement): void {
  const box = area.parentElement;
  if (!box || !area.getClientRects().length) return;
  const { style } = area;
  // Without this the page would be lower for a moment, and would scroll up.
  const { minHeight } = box.style;
  box.style.minHeight = `${box.offsetHeight}px`;
  style.height = 'auto';
  const { boxSizing, paddingTop, paddingBottom } = getComputedStyle(area);
  const frame =
    boxSizing === 'border-box'
      ? area.offsetHeight - area.clientHeight
      : -Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom);
  style.height = `${area.scrollHeight + frame}px`;
  box.style.minHeight = minHeight;
}
