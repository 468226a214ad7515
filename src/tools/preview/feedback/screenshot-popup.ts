import { make } from '../../../client/ui/make.ts';

let cloak: HTMLElement | undefined;
let image: HTMLImageElement;

/** Shows a screenshot over the page. */
export function showScreenshot(address: string): void {
  if (!cloak) {
    image = make('img');
    image.alt = 'Screenshot';
    const close = make('button', 'btn popup-closebtn', '✕');
    close.ariaLabel = 'Close';
    close.addEventListener('click', () => cloak!.classList.remove('visible'));
    const popup = make('div', 'popup popup-rapidview visible', close, image);
    cloak = make('div', 'cloak', make('div', 'popup-container', popup));
    document.body.append(cloak);
  }
  image.src = address;
  cloak.classList.add('visible');
}
