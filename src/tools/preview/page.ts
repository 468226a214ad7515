import { installHint } from '../../web/screenshot.ts';
import type { FeedbackHandler } from './feedback/panel.ts';
import { Preview } from './preview.ts';

/** The design environment calls the page's operations by this name. */
Object.assign(window, { Preview });

for (const [index, button] of document.querySelectorAll('#preview-actions-select .btn').entries())
  button.addEventListener('click', () => {
    Preview.deviceHandler.clickDevice(index);
    Preview.feedbackHandler?.positionSimCloak();
  });

const actions: Record<string, (panel: FeedbackHandler, button: HTMLElement) => unknown> = {
  panel: (panel, button) => panel.changePanelVisibility(button),
  all: (panel) => panel.handleFilterClick('all'),
  view: (panel) => panel.handleFilterClick('view'),
  openForm: (panel) => panel.openFeedbackForm(true),
  closeForm: (panel) => panel.openFeedbackForm(false),
  marker: (panel) => panel.markerPanelVisibility(true),
  removeMarker: (panel) => panel.removeMarker(),
  screenshot: (panel) => panel.takeScreenshot(),
  showScreenshot: (panel) => panel.showScreenshot(),
  removeScreenshot: (panel) => panel.removeScreenshot(),
  closeExtension: (panel) => panel.warningPanelVisibility(false, 'extension-panel'),
  closeDesign: (panel) => panel.warningPanelVisibility(false, 'feedback-ide-panel'),
  add: (panel) => panel.addTicket(),
};
for (const button of document.querySelectorAll<HTMLElement>('[data-action]'))
  button.addEventListener('click', () => {
    if (Preview.feedbackHandler) actions[button.dataset['action']!]!(Preview.feedbackHandler, button);
  });
for (const field of document.querySelectorAll('.panel-content-expandable :is(input, textarea)'))
  field.addEventListener('input', () => Preview.feedbackHandler?.enableSubmit());
document.querySelector('.extension-panel p')!.append(...installHint());

Preview.previewLoaded();
