import Pad, { type PointGroup, type PointGroupOptions } from 'signature_pad';
import type {
  SignaturePad as Properties,
  SignaturePadOperations,
} from '../../shared/widgets/wrappers/signature-pad.ts';
import { upload } from '../base/input/upload.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import type { Point } from '../runtime/pointer.ts';
import { base64FileDecode } from '../runtime/requests.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { takeEvent } from '../ui/events.ts';
import { keepTouches } from '../ui/keep-touches.ts';
import { owned } from '../runtime/element/owned.ts';
import { ownClass } from '../ui/own-class.ts';
import { answer, eventOf } from '../ui/report.ts';

/** Strokes that are there, or being drawn, stay as they are. */
const present =
  (name: keyof PointGroupOptions) =>
  ({ pad }: SignaturePad, value: unknown): void =>
    void Object.assign(pad, { [name]: value });

const properties: PropertyTable<SignaturePad, Properties> = {
  dotSize: present('dotSize'),
  minWidth: present('minWidth'),
  maxWidth: present('maxWidth'),
  backgroundColor({ pad }, colour) {
    if (!colour) return;
    pad.backgroundColor = colour;
    pad.redraw();
  },
  penColor({ pad }, colour) {
    if (colour) pad.penColor = colour;
  },
  velocityFilterWeight: present('velocityFilterWeight'),
  className: ownClass('signature-pad'),
};

const types: Record<string, string> = { jpeg: 'image/jpeg', svg: 'image/svg+xml' };

/** A canvas on which the user signs. */
export class SignaturePad extends Element implements Record<keyof SignaturePadOperations, unknown> {
  declare domObj: HTMLCanvasElement;
  declare pad: Pad;
  /** The strokes as a part of the size in which the user has drawn them. */
  declare part: number;

  override build(definition: WidgetDefinition): void {
    this.part = 1;
    const canvas = document.createElement('canvas');
    canvas.className = 'signature-pad';
    this.domObj = canvas;
    this.pad = new Pad(canvas);
    this.parent.appendChildObject(this, canvas);
    this.updateElement(definition);
    this.attachEvents(definition.events);
    keepTouches(canvas);
    // Pages are often made before they show, and then the canvas has no size yet.
    const sizes = new ResizeObserver(() => this.resizePad());
    sizes.observe(canvas);
    owned(this, () => {
      sizes.disconnect();
      this.pad.off();
    });
    this.resizePad();
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  override attachEvents(names?: string[]): void {
    const tell = (id: string) => () => Client.mainFrame.sendEvents([eventOf(this, id)]);
    if (takeEvent(names, 'onBegin')) this.pad.addEventListener('beginStroke', tell('onBegin'));
    if (takeEvent(names, 'onEnd')) this.pad.addEventListener('endStroke', tell('onEnd'));
    super.attachEvents(names);
  }

  /** Gives the canvas a point for each of the screen's. That clears it, so the strokes are drawn again. */
  resizePad(): void {
    const { domObj, pad } = this;
    const ratio = Math.max(devicePixelRatio || 1, 1);
    const { offsetWidth, offsetHeight } = domObj;
    const [width, height] = [offsetWidth, offsetHeight].map((size) => Math.round(size * ratio));
    if (!width || !height) return; // hidden
    if (width === domObj.width && height === domObj.height) return;
    const former = { x: domObj.width / ratio, y: domObj.height / ratio };
    this.part *= fit(pad.toData(), former, { x: offsetWidth, y: offsetHeight }, 1 / this.part);
    Object.assign(domObj, { width, height });
    domObj.getContext('2d')!.scale(ratio, ratio);
    pad.redraw();
  }
  override onResize(event?: Event): void {
    this.resizePad(); // the window may have come to a finer screen
    super.onResize(event);
  }

  // ---- What the server side asks ----

  clear(): void {
    this.part = 1;
    this.pad.clear();
  }
  isEmpty(cbId: string): void {
    answer(this, cbId, this.pad.isEmpty());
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
    return this.pad.toDataURL(Object.hasOwn(types, format) ? types[format] : 'image/png');
  }
}
publish({ SignaturePad });

/**
 * Makes strokes smaller when a place that has changed its size, as on a turned phone, would no longer show them all, and
 * larger again, up to `most` times, when it has room. Answers how many times as large they are now.
 */
function fit(strokes: PointGroup[], former: Point, size: Point, most: number): number {
  const points = strokes.flatMap((stroke) => stroke.points);
  // What lay beyond the edges did not show before either.
  const end = (side: 'x' | 'y'): number =>
    Math.min(former[side], Math.max(1, ...points.map((point) => point[side])));
  const part = Math.min(most, size.x / end('x'), size.y / end('y'));
  for (const stroke of strokes) {
    for (const name of ['dotSize', 'minWidth', 'maxWidth'] as const) stroke[name] *= part;
  }
  for (const point of points) Object.assign(point, { x: point.x * part, y: point.y * part });
  return part;
}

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
