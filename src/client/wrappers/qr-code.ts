/*
 * Draws a text as a QR code in SVG. The property setters just store into the widget's options;
 * updateElement draws once the whole set is in, so a change of several properties makes one new
 * picture. pictureOf turns the library's modules into a single path.
 */
import library from 'qrcode/lib/core/qrcode.js';
import type { QrCode as Properties } from '../../shared/widgets/wrappers/qr-code.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { reportFault } from '../runtime/element/report-fault.ts';

type Options = Pick<Properties, 'text' | 'width' | 'height' | 'colorDark' | 'colorLight' | 'correctLevel'>;

const usual: Options = {
  text: ' ',
  width: 256,
  height: 256,
  colorDark: '#000',
  colorLight: '#fff',
  correctLevel: 0,
};

/**
 * Makes a setter that stores the value and leaves the drawing to updateElement.
 */
const kept =
  <N extends keyof Options>(name: N) =>
  ({ options }: QRCode, value: Options[N]): void => {
    options[name] = value;
  };

const properties: PropertyTable<QRCode, Properties> = {
  text: kept('text'),
  width: kept('width'),
  height: kept('height'),
  colorDark: kept('colorDark'),
  colorLight: kept('colorLight'),
  correctLevel: kept('correctLevel'),
};

/** By the bits with which a code tells its level. */
const levels = ['M', 'L', 'H', 'Q'];

/** Modules around a code, without which many readers don't find it. */
const border = 4;

const svg = 'http://www.w3.org/2000/svg';

/** A text as a QR code. */
export class QRCode extends Element {
  declare options: Options;

  override build(definition: WidgetDefinition): void {
    // A copy for each widget, because the setters write into it.
    this.options = { ...usual };
    this.create(document.createElement('div'), definition);
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
    this.draw();
  }

  private draw(): void {
    const text = String(this.options.text ?? '');
    // The old picture goes first, so an empty text or a failure leaves the widget empty.
    this.domObj.replaceChildren();
    if (!text) return;
    // The library throws when a text doesn't fit into a code.
    try {
      this.domObj.append(pictureOf(text, this.options));
    } catch (error) {
      reportFault(this, `No QR code of ${text.length} characters: ${(error as Error).message}`);
    }
  }
}
publish({ QRCode });

function pictureOf(text: string, options: Options): SVGElement {
  const { width, height, colorDark, colorLight, correctLevel } = options;
  // The level is an index: 0 gives "M", 2 gives "H".
  const { size, data } = library.create(text, { errorCorrectionLevel: levels[correctLevel] }).modules;
  const picture = document.createElementNS(svg, 'svg');
  // The border lies at negative places: a code of 21 modules gets "-4 -4 29 29".
  const viewBox = [-border, -border, size + 2 * border, size + 2 * border].join(' ');
  const given = { width, height, viewBox, 'shape-rendering': 'crispEdges' };
  // Without a fixed ratio the code fills a width and height that differ.
  const attributes = { ...given, preserveAspectRatio: 'none', role: 'img', 'aria-label': text };
  for (const [name, value] of Object.entries(attributes)) picture.setAttribute(name, String(value));
  picture.style.background = colorLight;
  const path = document.createElementNS(svg, 'path');
  const places = [...data.keys()].filter((at) => data[at]);
  // Each dark module is a unit square. With 21 to a row, place 45 is column 3 of row 2: "M3
  // 2h1v1h-1z".
  path.setAttribute('d', places.map((at) => `M${at % size} ${Math.floor(at / size)}h1v1h-1z`).join(''));
  path.style.fill = colorDark;
  picture.append(path);
  return picture;
}
