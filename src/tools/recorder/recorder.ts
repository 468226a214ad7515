import { appAddress, getURLParam } from '../host/address.ts';
import { AppFrame, type Channel } from '../host/app-frame.ts';
import { devices, indexOf, viewportOf } from '../host/devices.ts';
import { listen } from '../host/messages.ts';
import { Notices } from '../host/notice.ts';
import { Clock } from './clock.ts';
import { errorsOf, type EndOfTest, type TestAutoMessage } from './messages.ts';
import { blink } from './tags/blink.ts';
import { Tags } from './tags/tags.ts';
import { layVeil } from './tags/veil.ts';

/**
 * Records a test: what somebody does in the app, and which values a later run has to find again. Or replays one, step by
 * step. The design environment does the work; this page shows it and lets the user halt it.
 */

type Status = 'play' | 'pause';

interface Change {
  /** The test ends by it: true for a recording, false for a replay. */
  end?: boolean;
  /** The page halts by itself, to show what was found. */
  nextReq?: boolean;
  /** Nothing is picked, or what is picked stays so. */
  keepsTags?: boolean;
}

type Message = { type: 'preview-exception'; txt: string } | { type: 'testAutoMsg'; content: TestAutoMessage };

const resolutions = devices(568);

const node = <N extends HTMLElement>(id: string): N => document.getElementById(id) as N;

export class Recorder {
  /** "r" records, "sbs" replays step by step. */
  readonly testMode = getURLParam('testmode');
  readonly #frame = new AppFrame(node('simulator-iframe'));
  readonly #clock = new Clock(node('timeCont'));
  readonly #notices = new Notices(node('preview-container-element'));
  readonly #tags = new Tags(this.#frame);
  #status: Status | undefined;
  /** The app's page is there. */
  #isLoaded = false;
  /** Results show one after another; meanwhile the buttons do nothing. */
  #blinking: Promise<void> | undefined;
  #mayLeave = false;

  previewLoaded(): void {
    listen(this.#frame, (message) => this.receiveMessage(message));
    addEventListener('beforeunload', (event) => {
      if (!this.#mayLeave) event.preventDefault();
    });
    this.#setDevice();
    this.#frame.node.addEventListener('load', () => this.onLoad());
    this.#frame.node.src = appAddress(getURLParam('appUrl'));
    if (this.testMode === 'r') {
      this.#showPopup('startRecordingPopup');
      for (const id of ['nextStepButton', 'requestsCont']) node(id).hidden = true;
    } else if (this.testMode === 'sbs') this.#showPopup('startReplayPopup');
  }

  /** The app waits until the test begins; somebody may have begun it before the page was there. */
  onLoad(): void {
    this.#frame.loaded();
    const { client } = this.#frame;
    if (!client) return;
    client.skipStart = true;
    this.#isLoaded = true;
    if (this.#status) this.#startApp();
  }

  /** The environment's channel to the app. */
  setProxy(proxy: Channel, name: string): void {
    this.#frame.setProxy(proxy, name);
  }

  receiveMessage(message: string | Message): void {
    if (typeof message === 'string') {
      if (message.split(':')[0] === 'getSelectedDevice') this.sendDeviceToApp();
    } else if (message.type === 'preview-exception') this.#notices.notify(message.txt);
    else if (message.type === 'testAutoMsg') this.onTestAutoMsg(message.content);
  }

  // ---- The device ----

  #setDevice(): void {
    const asked = getURLParam('device');
    const index = indexOf(resolutions, asked);
    const device = resolutions[index]!;
    console.log(`load: read ${asked} from URL param 'device'`);
    if (device.type === asked) console.log(`load: find selected device ( ${asked} )`);
    console.log(`load: starting device nr ${index}`);
    node('simulator-device').className = `simulator-device simulator-${device.type}`;
    this.#frame.show(device);
  }
  /** An app that nobody has asked for on a device runs on a desktop. */
  sendDeviceToApp(): void {
    const asked = resolutions.find(({ type }) => type === getURLParam('device')) ?? resolutions.at(-1)!;
    const { devicetype, orientation } = viewportOf(asked);
    this.#frame.mainFrame?.device?.sendViewport(devicetype, orientation);
  }

  // ---- Start, play and pause ----

  startTest(): void {
    this.#status = 'play';
    this.#showPopup();
    this.#showButtons('play');
    if (this.#isLoaded) this.#startApp();
  }

  /** Also when the app has loaded its page anew. A replay brings the start itself. */
  #startApp(): void {
    this.#frame.loadMarks();
    this.#frame.ready((app) => {
      if (this.testMode === 'sbs') {
        layVeil(this.#frame, false);
        this.#frame.node.inert = true; // dialogs open above the veil, and keys pass it
      } else {
        this.#frame.client!.skipStart = false;
        app.start();
      }
      app.sendEvents([{ id: 'initTestAuto' }]);
      if (this.#status === 'play') this.#clock.start();
    });
  }

  handleTestStatus(status: Status, { end, nextReq, keepsTags }: Change = {}): void {
    if (this.#blinking) return;
    this.#status = status;
    if (this.testMode === 'r' && !keepsTags && this.#frame.client) {
      if (this.#tags.areOpen) this.#tags.close();
      else this.#tags.open();
    }
    this.#showButtons(status);
    if (status === 'play') this.#clock.start();
    else this.#clock.stop();
    const content = { play: status === 'play', end, nextReq };
    this.#frame.mainFrame?.sendEvents([{ id: 'playTestAuto', content }]);
  }

  #showButtons(status: Status): void {
    node('playButton').hidden = status === 'play';
    node('pauseButton').hidden = status !== 'play';
    node<HTMLButtonElement>('nextStepButton').disabled = status === 'play';
  }

  stepForward(): void {
    if (!this.#blinking) this.#frame.mainFrame?.sendEvents([{ id: 'stepForwardTestAuto' }]);
  }

  // ---- The end ----

  endTest(): void {
    const isRecording = this.testMode === 'r';
    this.handleTestStatus('pause', { end: isRecording, keepsTags: !this.#tags.areOpen });
    if (isRecording) this.#showPopup('endRecordingPopup');
    else if (this.testMode === 'sbs') this.#showPopup('stopReplayPopup');
  }
  /** Of a recording or a replay. */
  continue(): void {
    this.#showPopup();
    this.handleTestStatus('play', { keepsTags: true });
  }
  saveRecording(): void {
    const { value: content } = node<HTMLTextAreaElement>('descTextArea');
    this.#frame.mainFrame?.sendEvents([{ id: 'saveTestAuto', content }]);
    this.closeWindow(true);
  }
  /** Without `skip` the browser asks whether to leave. */
  closeWindow(skip = false): void {
    this.#mayLeave = skip;
    window.close();
  }

  /** Hides the one that shows when none is named. */
  #showPopup(id?: string): void {
    node('popupContainer').hidden = id === undefined;
    for (const popup of document.querySelectorAll<HTMLElement>('#popupContainer > .popup'))
      popup.hidden = popup.id !== id;
  }

  // ---- What the test runner and the app tell ----

  onTestAutoMsg(message: TestAutoMessage): void {
    switch (message.id) {
      case 'endTest':
        return void this.#showEnd(message);
      case 'updateTimer':
        return this.#clock.add(Math.trunc(message.millisecToAdd / 1000));
      case 'readyToStart':
        node<HTMLButtonElement>('startSbsButton').disabled = false;
        return;
      case 'updateReqNumber':
        node('requestsCont').textContent = `${message.reqIndex} / ${message.reqTotal}`;
        return;
      case 'getTestProperties':
        return this.#tags.showProperties(message.data);
      case 'taggingDataResults':
        return void this.#showResults(message.taggingData);
      default: // a newer test runner may tell more
    }
  }

  async #showEnd(message: EndOfTest): Promise<void> {
    while (this.#blinking) await this.#blinking;
    this.handleTestStatus('pause');
    const total = errorsOf(message);
    const count = document.createElement('b');
    count.className = total ? 'negativemsg' : 'positivemsg';
    count.textContent = `${total} ${total === 1 ? 'error' : 'errors'}`;
    node('endReplayPopupResults').replaceChildren('Test executed. ', count, ' detected.');
    this.#showPopup('endReplayPopup');
  }

  /** The replay stands still while results show. */
  async #showResults(results: Parameters<typeof blink>[1]): Promise<void> {
    await this.#blinking;
    const wasPlaying = this.#status === 'play';
    if (wasPlaying) this.handleTestStatus('pause', { nextReq: true });
    this.#blinking = blink(this.#frame, results);
    await this.#blinking;
    this.#blinking = undefined;
    // Somebody who is asked meanwhile whether to stop lets it go on himself.
    if (wasPlaying && node('popupContainer').hidden) this.handleTestStatus('play');
  }
}
