import { existsSync } from 'node:fs';
import { readdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { settled, type Resumer, type Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../core/namespace.ts';
import type { Session } from '../../core/session/session.ts';
import type { Directory } from '../../fs/directory.ts';
import { File } from '../../fs/file.ts';
import { typeMap } from '../../fs/node/disk-paths.ts';
import { NodeDriver } from '../../fs/node/node-driver.ts';
import { replaceFile } from '../../fs/node/replace-file.ts';
import { start, withOperations, type Operation } from '../operations.ts';
import { needPlace, placeOf } from '../places.ts';
import { argumentCounts, type PictureOperations } from './operations.ts';
import { formatOfName } from './picture-format.ts';
import { qrCodeText, writeQrCode, type QrCodeOptions } from './qr-code.ts';
import { pictureAt, runTool, toolPictures, type ToolPicture } from './tool.ts';

export interface BlankPicture {
  width: number;
  height: number;
  color?: string;
}

/** How two pictures compare. */
export interface Comparison {
  err: unknown;
  isEqual?: boolean;
  /** The mean square of the differences: 0 for equal ones. */
  equality?: number;
  raw?: string;
}

export interface ComparisonOptions {
  /** Gets a picture of the differences. */
  file?: File | string | undefined;
  /** How different equal pictures may be. */
  tolerance?: number;
  highlightColor?: string;
  highlightStyle?: string;
}

const properties = [
  'size',
  'format',
  'depth',
  'color',
  'res',
  'filesize',
  'identify',
  'orientation',
] as const;
type Properties = Record<(typeof properties)[number], Operation<[], any>>;

/** Reads a property of the picture through the tool's operation of the same name. */
const WithProperties = withOperations<Properties & PictureOperations, GM>(properties, (self, name, _, done) =>
  start(
    self,
    () =>
      new Promise((resolve, reject) =>
        self.copy()[name]((error: unknown, value: unknown) => (error ? reject(error) : resolve(value))),
      ),
    done,
  ),
);
for (const [name, count] of argumentCounts) {
  const value = function (this: GM, ...args: unknown[]): void {
    this.gm[name](...args.slice(0, count));
  };
  Object.defineProperty(WithProperties.prototype, name, { value, writable: true, configurable: true });
}

/** What the tool takes for an escape in a text, though it is one of the text's own characters. */
const asText = (text: unknown): string => String(text).replace(/[\\%]/g, '$&$&');

/**
 * The same for a text that is kept with the picture. There "@" at the start stands for a file's content, and "\" and "&"
 * begin escapes: a property that no picture has, which is empty, parts them from what follows.
 */
const asKeptText = (text: unknown): string =>
  String(text)
    .replaceAll('%', '%%')
    .replace(/[\\&]|^(?=@|$)/g, '$&%[none]');

/**
 * A picture: a file of the app, or a blank one. What is set on it stays, and shows in whatever is written afterwards; the
 * file that it comes from is only read.
 */
export class GM extends WithProperties {
  declare readonly app: Session;
  declare readonly gm: ToolPicture;
  /** Where the picture lies, and where `save` writes it; empty when it has no place or may not be there. */
  declare path: string;
  declare readonly _file: File;
  /** Where the picture is read. */
  declare private readonly from: string;
  declare private readonly blank?: BlankPicture;

  constructor(app: Session, source: File | string | BlankPicture) {
    super();
    const isFile = source instanceof File;
    const file = isFile ? source : app.fs.file(typeof source === 'string' ? source : '');
    const Picture = toolPictures();
    Object.assign(this, { app, _file: file, path: '', from: '' });
    if (isFile || typeof source === 'string') {
      const place = placeOf(file as File, 'write') ?? '';
      Object.assign(this, { path: place, from: place, gm: new Picture(place) });
    } else {
      const { width, height, color } = source;
      const blank = { width: Number(width), height: Number(height) };
      Object.assign(this, { blank, gm: new Picture(blank.width, blank.height, color ?? 'white') });
    }
  }

  /** The tool's object for one run. It would forget what is set after a run, and keep what the run itself sets. */
  copy(): ToolPicture {
    const { gm, blank, from } = this;
    const copy = Object.create(Object.getPrototypeOf(gm) as object) as ToolPicture;
    const own = { _in: [...gm._in], _out: [...gm._out], _events: undefined, _eventsCount: 0 };
    Object.assign(copy, gm, own, { data: blank ? { size: { ...blank } } : {} });
    if (blank) return copy;
    if (!from) throw new Error('Invalid path');
    copy.source = pictureAt(from);
    addSizeHint(copy);
    return copy;
  }

  // ---- What the picture becomes ----

  /** Writes the picture to its place, or to a new one, which then is its place. */
  save(place?: string | Resumer<null>, done?: Resumer<null>): Waiting<null> {
    if (typeof place === 'function') return this.save(undefined, place);
    if (place) this._file.path = place;
    return start(
      this,
      () => {
        this.path = (this._file.path && placeOf(this._file, 'write')) || '';
        if (!this.path) throw new Error('Invalid path');
        return this.write(this.path, (copy) => runTool(copy.args()));
      },
      done,
    );
  }

  getBuffer(format: string, done?: Resumer<Buffer>): Waiting<Buffer> {
    return start(
      this,
      () => {
        const copy = this.copy();
        copy._outputFormat = null;
        copy.outname = `${format.replace(/\W/g, '')}:-`;
        return runTool(copy.args());
      },
      done,
    );
  }

  /** Writes a picture of exactly this size: what is too long on one side is cut off. */
  thumb(w: number, h: number, outFile: File, quality?: number, done?: Resumer<null>): Waiting<null> {
    const draw = (copy: ToolPicture): Promise<void> =>
      new Promise((resolve, reject) =>
        copy['thumb'](w, h, copy.outname, quality, (error: unknown) => (error ? reject(error) : resolve())),
      );
    return start(this, () => this.write(needPlace(outFile, 'write'), draw), done);
  }

  /** Writes what lies between this picture and another; as GIF, all steps from one to the other. */
  morph(fileImg: File, outFile: File, done?: Resumer<null>): Waiting<null> {
    return start(
      this,
      () => {
        const other = pictureAt(needPlace(fileImg, 'read'));
        const draw = (copy: ToolPicture): Promise<Buffer> => runTool(copy.out(other, '-morph', 1).args());
        return this.write(needPlace(outFile, 'write'), draw, 1);
      },
      done,
    );
  }

  /** The frame is for formats that hold only one. */
  private async write(
    place: string,
    draw: (copy: ToolPicture) => Promise<unknown>,
    frame = 0,
  ): Promise<null> {
    const copy = this.copy();
    const format = copy._outputFormat ?? formatOfName(place) ?? copy.source.split(':')[0] ?? '';
    copy._outputFormat = null;
    await replaceFile(place, async (beside) => {
      copy.outname = `${format || 'png'}:${beside}`;
      try {
        await draw(copy);
      } finally {
        await keepFrame(beside, frame);
      }
    });
    return null;
  }

  /** Compares two files. The callback gets the record also beside an error. */
  compare(
    file1: File,
    file2: File,
    options?: ComparisonOptions | null | Resumer<Comparison>,
    done?: Resumer<Comparison>,
  ): Waiting<Comparison> {
    if (typeof options === 'function') return this.compare(file1, file2, undefined, options);
    const settings = options ?? {};
    const work = (): Promise<Comparison> => {
      const pair = [file1, file2].map((file) => placeOf(file, 'read'));
      const { file } = settings;
      if (file) settings.file = placeOf(file as File, 'write');
      if (pair.includes(undefined) || (file && !settings.file)) throw new Error('Invalid path');
      return compare(pair as string[], settings);
    };
    if (done) return start(this, work, (record, error) => done(record, error ?? record?.err ?? undefined));
    return start(this, async () => {
      const record = await work();
      if (record.err) throw record.err;
      return record;
    });
  }

  // ---- Operations with files ----

  append(fileImg: File, ltr?: boolean): void {
    this.gm['append'](pictureAt(needPlace(fileImg, 'read')), ltr);
  }
  map(file: File): void {
    this.gm['map'](pictureAt(needPlace(file, 'read')));
  }
  texture(file: File): void {
    this.gm['texture'](pictureAt(needPlace(file, 'read')));
  }
  tile(file: File): void {
    this.gm['tile'](pictureAt(needPlace(file, 'read')));
  }
  mask(file: File): void {
    this.gm['mask'](pictureAt(needPlace(file, 'write')));
  }
  composite(fileImg: File, fileMask?: File): void {
    const pictures = [fileImg, ...(fileMask ? [fileMask] : [])];
    this.gm['composite'](...pictures.map((file) => pictureAt(needPlace(file, 'read'))));
  }
  file(file: File): void {
    this.gm['file'](needPlace(file, 'read'));
  }
  /** Adds a colour profile. */
  profile(file: File): void {
    this.gm['profile'](`icm:${needPlace(file, 'read')}`);
  }
  outputDirectory(directory: Directory): void {
    this.gm['outputDirectory'](needPlace(directory, 'write'));
  }
  /** Takes the name of a font, or a file with one. */
  font(font: File | string): void {
    const { fs } = font as File;
    this.gm['font'](
      fs instanceof NodeDriver
        ? `${fs.appRoot}/${typeMap[(font as File).type]}/${(font as File).path}`
        : font,
    );
  }

  // ---- Texts appear as they are given ----

  drawText(x0: number | string, y0: number | string, text: string, gravity?: string): void {
    this.gm['drawText'](x0, y0, asText(text), gravity);
  }
  /** Keeps a text with the picture. */
  set(attribute: string, value: string): void {
    this.gm['set'](attribute, asKeptText(value));
  }
  comment(text: string): void {
    this.set('comment', text); // the tool's own `comment` reads escapes twice, and adds quotes
  }
  label(name: string): void {
    this.set('label', name);
  }

  /** Lines through points, each a list of x and y. */
  drawPolyline(...points: [number, number][]): void {
    this.gm['drawPolyline'](...points);
  }
  drawPolygon(...points: [number, number][]): void {
    this.gm['drawPolygon'](...points);
  }
  drawBezier(...points: [number, number][]): void {
    this.gm['drawBezier'](...points);
  }

  // ---- QR codes ----

  /** Draws a text as QR code into a file; without a path it gives an SVG text at once. */
  static *createQRCode(
    app: Session,
    text: string,
    place?: string | null,
    options?: QrCodeOptions | null,
  ): Waiting<File | string> {
    if (!place) return qrCodeText(text, options ?? {});
    const file = app.fs.file(place);
    yield* settled(writeQrCode(text, needPlace(file, 'write'), options ?? {}));
    return file;
  }
}
publish('GM', GM);

/** A JPEG is read several times as fast when the tool knows that it will be made smaller at once. */
function addSizeHint(picture: ToolPicture): void {
  const [operation, size] = picture._out.filter((argument) => argument !== '-auto-orient');
  if (!picture.source.startsWith('jpeg:') || operation !== '-resize' || picture._in.includes('-size')) return;
  const sides = /^(\d*)x(\d*)[<>!^]?$/.exec(String(size));
  const longest = sides && Math.max(Number(sides[1]), Number(sides[2])) * 2;
  if (longest) picture.in('-size', `${longest}x${longest}`);
}

/** Most formats hold one picture: the tool writes a moving one into several files, with a number behind the name. */
async function keepFrame(beside: string, wanted: number): Promise<void> {
  if (existsSync(beside)) return;
  const [folder, start] = [path.dirname(beside), `${path.basename(beside)}.`];
  for (const name of await readdir(folder)) {
    if (!name.startsWith(start)) continue;
    const frame = path.join(folder, name);
    await (name === start + wanted ? rename(frame, beside) : rm(frame, { force: true }));
  }
}

async function compare(pair: string[], options: ComparisonOptions): Promise<Comparison> {
  const { file, highlightColor, highlightStyle, tolerance = 0.4 } = options;
  const args = ['compare', '-metric', 'mse'];
  if (highlightColor) args.push('-highlight-color', highlightColor);
  if (highlightStyle) args.push('-highlight-style', highlightStyle);
  try {
    const pictures = pair.map(pictureAt);
    let raw = '';
    const run = async (...more: string[]): Promise<void> => {
      raw = String(await runTool([...args, ...more, ...pictures]));
    };
    if (typeof file === 'string')
      await replaceFile(file, (beside) => run('-file', `${formatOfName(file) ?? 'png'}:${beside}`));
    else await run();
    const equality = Number(/Total: ([\d.]+)/.exec(raw)?.[1]);
    return { err: null, isEqual: equality <= tolerance, equality, raw };
  } catch (err) {
    return { err };
  }
}
