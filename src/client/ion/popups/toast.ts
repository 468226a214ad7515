import type { ToastOptions } from '../../../shared/wire/popup-options.ts';
import { noteOpening } from '../../runtime/frame/touches.ts';
import { appContainer } from '../../runtime/namespace.ts';
import { addLook } from '../../ui/look.ts';
import { make } from '../../ui/make.ts';
import { registerClickListener } from '../press.ts';
import type { Opening } from './options.ts';
import { enter, leave } from './layer.ts';

const usualDuration = 3000;
const exitTakes = 500;

/** Shows a short message that blocks nothing; `done` runs when it has gone. */
export function createToast(options: Opening<ToastOptions>, done?: () => void): void {
  const { position = 'bottom', message = '', duration, showCloseButton, closeButtonText = 'OK' } = options;
  const container = make('div', 'toast-container', make('div', 'toast-message', String(message)));
  const toast = make('div', `toast-wrapper toast-${position}`, container);
  toast.setAttribute('role', 'status');
  if (options.style) addLook(toast, options.style);
  const close = (): void => {
    if (toast.classList.contains('leaving')) return;
    leave(toast);
    setTimeout(() => {
      toast.remove();
      done?.();
    }, exitTakes);
  };
  if (showCloseButton) {
    const caption = make('span', 'button-inner', closeButtonText);
    const button = make('button', 'toast-button disable-hover button button-clear', caption);
    button.type = 'button';
    registerClickListener({ id: 'popup', myClick: close }, button);
    container.append(button);
  } else setTimeout(close, duration || usualDuration);
  appContainer().append(toast);
  enter(toast);
  noteOpening(toast);
}
