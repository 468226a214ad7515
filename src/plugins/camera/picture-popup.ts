import type { EmulatorRequest } from '../../shared/bridge/emulation.ts';
import type { Camera } from './browser.ts';
import { optionsOf } from './options.ts';

/** Milliseconds after the press on "Snap". */
const blinksAt = 50;
const flashEnds = 200;
const closesAt = 400;

/** Shows what the camera sees, or without a camera takes a file. It closes with the picture, or without one. */
export class PicturePopup {
  readonly camera: Camera;
  readonly overlay = element('dialog', 'getPicture-overlay');
  readonly cell = element('div', 'video-container');
  readonly flash = element('div', 'getPicture-flash');
  snap?: HTMLButtonElement;
  pictureTaken = false;
  /** Whoever closes the popup wants no picture, also while it is sent. */
  readonly sending = new AbortController();

  constructor(camera: Camera, request: EmulatorRequest) {
    this.camera = camera;
    const { cancelBtnLabel = 'Cancel' } = optionsOf(request);
    const cancel = (id: string): HTMLElement => button(id, cancelBtnLabel, () => this.closePopup());
    const content = camera.stream
      ? this.drawCamera(request, cancel('getPicture-cancel-button'))
      : this.drawLibrary(request);
    const box = element('div', 'getPicture-container', ...content, cancel('fromLibrary-cancel-button'));
    this.overlay.append(box);
    this.overlay.addEventListener('click', ({ target }) => {
      if (target === this.overlay) this.closePopup(); // beside the box
    });
    this.overlay.addEventListener('close', () => this.closePopup()); // the keyboard and phones close it, too
    document.body.append(this.overlay);
    this.overlay.showModal();
    // As long as the press that led here counts, the browser asks for the file at once. Otherwise nothing happens.
    this.overlay.querySelector('input')?.click();
  }

  private drawCamera(request: EmulatorRequest, cancel: HTMLElement): HTMLElement[] {
    const { snapBtnLabel = 'Snap' } = optionsOf(request);
    this.flash.hidden = true;
    this.cell.append(this.camera.video!, this.flash);
    this.snap = button('getPicture-confirm-button', snapBtnLabel, () => this.takePicture(request));
    this.snap.autofocus = true;
    return [this.cell, element('div', 'getPicture-buttons-cell', cancel, this.snap)];
  }

  private drawLibrary(request: EmulatorRequest): HTMLElement[] {
    const { chooseLabel = 'Drop image or click on the box below to select it' } = optionsOf(request);
    const heading = element('h2', 'getPicture-heading', chooseLabel);
    const field = Object.assign(element('input', ''), { type: 'file', accept: 'image/*' });
    field.setAttribute('aria-labelledby', heading.id);
    field.addEventListener('change', () => {
      const [file] = field.files ?? [];
      if (!file) return;
      field.disabled = true;
      void this.deliver(request, () => this.takeFile(file, request));
    });
    for (const type of ['dragover', 'drop']) document.addEventListener(type, keepPage);
    return [heading, element('div', 'getPicture-dropzone', field)];
  }

  private async takeFile(file: File, request: EmulatorRequest): Promise<void> {
    const { camera } = this;
    await camera.drawFile(file);
    // Who has closed the popup meanwhile wants no picture, or another one.
    if (camera.popup === this) await this.send(camera.takeSnapshot(), request);
  }
  private send(picture: [Blob, string], request: EmulatorRequest): Promise<void> {
    return this.camera.uploadSnapshot(...picture, request, this.sending.signal);
  }
  /** On a slow line the popup stays, since a form that is saved before its picture is there would lose that. */
  private async deliver(request: EmulatorRequest, picture: () => Promise<void>): Promise<void> {
    try {
      await picture();
    } catch (error) {
      if (!this.sending.signal.aborted) request.setError((error as Error).message); // so the app hears why it gets none
    }
    this.closePopup();
  }

  takePicture(request: EmulatorRequest): void {
    if (this.pictureTaken) return;
    this.pictureTaken = true;
    const { camera, cell, flash } = this;
    camera.drawVideo();
    flash.hidden = false;
    const picture = camera.takeSnapshot();
    setTimeout(() => (cell.style.opacity = '0'), blinksAt);
    setTimeout(() => (flash.hidden = true), flashEnds);
    setTimeout(() => {
      if (camera.popup !== this) return; // "Cancel" was just quick enough
      cell.replaceChildren();
      cell.style.opacity = '';
      this.snap!.disabled = true;
      void this.deliver(request, () => this.send(picture, request));
    }, closesAt);
  }

  closePopup(): void {
    this.overlay.close(); // gives the focus back
    this.overlay.remove();
    this.sending.abort();
    if (this.camera.popup !== this) return; // the camera is at work for another one
    this.camera.popup = undefined;
    this.camera.stop();
  }
}

/** A file that is dropped beside the box would take the app's place in the window. */
function keepPage(event: Event): void {
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
}

function element<T extends keyof HTMLElementTagNameMap>(
  tag: T,
  id: string,
  ...content: (Node | string)[]
): HTMLElementTagNameMap[T] {
  const node = document.createElement(tag);
  if (id) node.id = id;
  node.append(...content);
  return node;
}

function button(id: string, text: string, press: () => void): HTMLButtonElement {
  const node = element('button', id, text);
  node.addEventListener('click', press);
  return node;
}
