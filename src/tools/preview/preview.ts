import { appAddress, getURLParam } from '../host/address.ts';
import { AppFrame, type Channel } from '../host/app-frame.ts';
import { listen } from '../host/messages.ts';
import { Notices } from '../host/notice.ts';
import { showResult, startCourse, type CourseTexts } from './course.ts';
import { DeviceHandler } from './device-frames.ts';
import { FeedbackHandler, type FeedbackAnswer } from './feedback/panel.ts';

/**
 * The page in which the design environment runs an app: as the device that is chosen, with what its server side reports, and
 * with the panel for feedback.
 */

type AppMessage =
  | { type: 'preview-exception' | 'preview-warning'; txt: string }
  | { type: 'isFeedbackEnabledResponse'; enabled: boolean; serverUrl?: string; ide?: boolean }
  | ({ type: 'feedbackResponse' } & FeedbackAnswer)
  | { type: 'viewChanged'; viewId?: string }
  | { type: 'takeScreenshot' }
  | { type: 'verifyOK' }
  | { type: 'verifyKO'; txt?: string };

class PreviewPage {
  readonly frame = new AppFrame(document.querySelector<HTMLIFrameElement>('#simulator-iframe')!);
  readonly deviceHandler = new DeviceHandler(this.frame);
  /** The panel, once the app has said that feedback is on. */
  feedbackHandler: FeedbackHandler | undefined;
  readonly #notices = new Notices(document.getElementById('preview-container-element')!, {
    staysWithNews: true,
  });

  previewLoaded(): void {
    listen(this.frame, (message) => this.receiveMessage(message));
    this.deviceHandler.start();
    this.setFeedbacks();
    this.frame.node.addEventListener('load', () => this.getProxy());
    this.frame.node.src = appAddress(getURLParam('appUrl'));
  }

  /** The environment's channel to the app. */
  setProxy(proxy: Channel, name: string): void {
    this.frame.setProxy(proxy, name);
  }

  /** Each time when the app's frame has loaded. */
  getProxy(): void {
    this.frame.loaded();
  }

  /** The app answers with a message when feedback is on. */
  setFeedbacks(): void {
    this.frame.ready((app) => app.sendEvents([{ id: 'isFeedbackEnabled' }]));
  }

  receiveMessage(message: string | AppMessage): void {
    if (typeof message === 'string') return this.#receiveText(message);
    switch (message.type) {
      case 'preview-exception':
      case 'preview-warning':
        return this.notifyError(message.txt, message.type === 'preview-warning');
      case 'isFeedbackEnabledResponse':
        return this.#openFeedback(message);
      case 'feedbackResponse':
        return this.feedbackHandler?.feedbackResponse(message);
      case 'viewChanged':
        return this.feedbackHandler?.viewChanged(message.viewId);
      case 'takeScreenshot':
        return void this.feedbackHandler?.takeScreenshot(true);
      case 'verifyOK':
        return this.verifyOK();
      case 'verifyKO':
        return this.verifyKO(message.txt);
      default: // the app tells other pages more
    }
  }

  #openFeedback({ enabled, ...options }: Extract<AppMessage, { type: 'isFeedbackEnabledResponse' }>): void {
    if (!enabled) return;
    if (this.feedbackHandler && options.serverUrl) this.feedbackHandler.serverUrl = options.serverUrl;
    this.feedbackHandler ??= new FeedbackHandler(this.frame, this.deviceHandler, options);
    document.getElementById('feedback-btn')!.classList.remove('invisible');
  }

  /** What the app's own side says of its device. */
  #receiveText(message: string): void {
    const [what, type, ...more] = message.split(':');
    if (what === 'getSelectedDevice')
      this.deviceHandler.sendDeviceToApp(this.deviceHandler.getSelectedDevice());
    else if (what === 'blockui') this.deviceHandler.restrictUI(true);
    else if (what === 'changedevice' && type !== undefined && !more.length) {
      console.log(`received device from app: ${type}`);
      this.deviceHandler.showType(type);
    }
  }

  notifyError(message: string, warning?: boolean): void {
    this.#notices.notify(message, warning);
  }

  // ---- Courses ----

  startCoursePreview(texts: CourseTexts): void {
    startCourse(texts);
  }
  verifyOK(): void {
    showResult('ok');
  }
  verifyKO(text = ''): void {
    showResult('ko', text);
  }
}

export const Preview = new PreviewPage();
