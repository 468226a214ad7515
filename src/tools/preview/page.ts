import { Preview } from './preview.ts';

/** The design environment calls the page's operations by this name. */
Object.assign(window, { Preview });

for (const [index, button] of document.querySelectorAll('#preview-actions-select .btn').entries())
  button.addEventListener('click', () => Preview.deviceHandler.clickDevice(index));
Preview.previewLoaded();
