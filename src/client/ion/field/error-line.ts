import type { Element } from '../../runtime/element/element.ts';
import { later } from '../../runtime/element/owned.ts';
import { make } from '../../ui/make.ts';

/** The line that says what is wrong with a field. */

export interface WithErrorLine extends Element {
  errorObj?: HTMLElement;
}

/** Milliseconds until an error shows: the page has to know the field's new size. */
const showAfter = 10;

/** @param control what has the focus in the field */
export function showError(field: WithErrorLine, className: string, control: HTMLElement, message = ''): void {
  later(field, showAfter, () => {
    const root = field.getRootObject();
    root.parentElement?.classList.toggle('is-invalid', message !== '');
    if (message && !field.errorObj) {
      field.errorObj = make('div', className);
      field.errorObj.id = `${field.id}-error`;
      field.errorObj.setAttribute('role', 'alert');
      root.append(field.errorObj);
    }
    control.ariaInvalid = String(message !== '');
    if (!field.errorObj) return;
    control.setAttribute('aria-describedby', field.errorObj.id);
    field.errorObj.textContent = message;
    field.errorObj.hidden = message === '';
  });
}
