import Pad, { type Options } from 'signature_pad';
import type {
  SignaturePad as Properties,
  SignaturePadOperations,
} from '../../shared/widgets/wrappers/signature-pad.ts';
import { upload } from '../base/input/upload.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { base64FileDecode } from '../runtime/requests.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { takeEvent } from '../ui/events.ts';
import { keepTouches } from '../ui/keep-touches.ts';
import { owned } from '../runtime/element/owned.ts';
import { ownClass } from '../ui/own-class.ts';
import { answer, eventOf } from '../ui/report.ts';

const present =
  (name: keyof Options) =>
  (pad: SignaturePad, value: unknown): void =>
    pad.change({ [name]: value });

const nonEmpty =
  (name: keyof Options) =>
  (pad: SignaturePad, value: unknown): void => {
    if (value) pad.change({ [name]: value });
  };

const properties: PropertyTable<SignaturePad, Properties> = {
  dotSize: present('dotSize'),
  minWidth: present('minWidth'),
  maxWidth: present('maxWidth'),
  backgroundColor: nonEmpty('backgroundColor'),
  penColor: nonEmpty('penColor'),
  velocityFilterWeight: present('velocityFilterWeight'),
  className: ownClass('signature-pad'),
};

const types: Record<string, string> = { jpeg: 'image/jpeg', svg: 'image/svg+xml' };

/** A canvas on which the user signs. */
export class SignaturePad extends Element implements Record<keyof SignaturePadOperations, unknown> {
  declare domObj: HTMLCanvasElement;
  declare options: Options;
  declare pad?: Pad;
  /** The options have changed since the pad was made. */
  declare hasChanged?: boolean;
  declare sendBegin?: boolean;
  declare sendEnd?: boolean;

  override build(definition: WidgetDefinition): void {
    const canvas = document.createElement('canvas');
    canvas.className = 'signature-pad';
    this.options = {};
    this.domObj = canvas;
    this.parent.appendChildObject(this, canvas);
    this.updateElement(definition);
    this.attachEvents(definition.events);
    this.makePad();
    keepTouches(canvas);
    // Pages are often made before they show, and then the canvas has no size yet.
    const sizes = new ResizeObserver(() => this.pad!.isEmpty() && this.resizePad());
    sizes.observe(canvas);
    owned(this, () => {
      sizes.disconnect();
      this.pad!.off();
    });
    this.resizePad();
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    if (this.hasChanged && this.pad) this.makePad();
    super.updateElement(set);
  }

  override attachEvents(names?: string[]): void {
    this.sendBegin = takeEvent(names, 'onBegin');
    this.sendEnd = takeEvent(names, 'onEnd');
    super.attachEvents(names);
  }

  change(options: Options): void {
    Object.assign(this.options, options);
    this.hasChanged = true;
  }

  /** The drawing goes over to the new pad. */
  private makePad(): void {
    const { pad: old, domObj, options, sendBegin, sendEnd } = this;
    const drawing = old?.toData();
    old?.off();
    this.pad = new Pad(domObj, { ...options });
    if (drawing?.length) this.pad.fromData(drawing);
    const tell = (id: string) => () => Client.mainFrame.sendEvents([eventOf(this, id)]);
    if (sendBegin) this.pad.addEventListener('beginStroke', tell('onBegin'));
    if (sendEnd) this.pad.addEventListener('endStroke', tell('onEnd'));
    this.hasChanged = false;
  }

  /** Gives the canvas a point for each of the screen's. That clears it. */
  resizePad(): void {
    const { domObj } = this;
    const ratio = Math.max(devicePixelRatio || 1, 1);
    const [width, height] = [domObj.offsetWidth, domObj.offsetHeight].map((size) => Math.round(size * ratio));
    if (!width || !height) return; // hidden
    Object.assign(domObj, { width, height });
    domObj.getContext('2d')!.scale(ratio, ratio);
    this.pad!.clear();
  }
  override onResize(event?: Event): void {
    this.resizePad();
    super.onResize(event);
  }

  // ---- What the server side asks ----

  clear(): void {
    this.pad!.clear();
  }
  isEmpty(cbId: string): void {
    answer(this, cbId, this.pad!.isEmpty());
  }
  toDataUrl(format: string | undefined, cbId: string): void {
    answer(this, cbId, this.export(format));
  }
  uploadSignature(format?: string): void {
    const picture = base64FileDecode(this.export(format));
    const ending = format && Object.hasOwn(types, format) ? format : 'png';
    const file = new File([picture], `signature.${ending}`, { type: picture.type });
    void upload(this.id, [file], 'signature-pad');
  }

  private export(format = ''): string {
    if (format === 'jpeg') return onPaper(this.domObj).toDataURL(types[format]);
    return this.pad!.toDataURL(Object.hasOwn(types, format) ? types[format] : 'image/png');
  }
}
publish({ SignaturePad });

/** For formats without transparency, which would lay the drawing on black. */
function onPaper(drawing: HTMLCanvasElement): HTMLCanvasElement {
  const paper = document.createElement('canvas');
  const { width, height } = Object.assign(paper, { width: drawing.width, height: drawing.height });
  const pen = paper.getContext('2d')!;
  pen.fillStyle = '#fff';
  pen.fillRect(0, 0, width, height);
  pen.drawImage(drawing, 0, 0);
  return paper;
}
