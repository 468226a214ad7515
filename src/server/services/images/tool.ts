import { execFile } from 'node:child_process';
import { closeSync, existsSync, openSync, readSync } from 'node:fs';
import { createRequire } from 'node:module';
import { Lanes } from '../../../shared/queue.ts';
import { programEnvironment } from '../environment.ts';
import { settings } from '../settings.ts';
import { formatOf, tellingBytes } from './picture-format.ts';

/** The image tool: a package that writes its command lines, and the program that runs them. */

const patience = 30_000;
const largestAnswer = 200 * 2 ** 20;
/** So many pictures at once; each takes some 8 bytes a pixel. */
const lanes = new Lanes(2);
/** Newer systems keep the tool's own font in another place than it knows, if they have it. */
const fonts = [
  '/usr/share/fonts/type1/urw-base35/NimbusSans-Regular.t1',
  '/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf',
];

/** Runs a command line and gives what the program answers. */
export function runTool(args: readonly unknown[], input?: Buffer): Promise<Buffer> {
  const texts = withFont(args.map(String));
  checkDrawings(texts);
  return lanes.run(() => execute(texts, input));
}

/** Names a font for drawings that come without one: they may hold texts. */
function withFont(args: string[]): string[] {
  const drawing = args.indexOf('-draw');
  if (drawing < 0 || args.lastIndexOf('-font', drawing) >= 0) return args;
  const font = fonts.find((place) => existsSync(place));
  return font ? args.toSpliced(drawing, 0, '-font', font) : args;
}

function execute(args: string[], input: Buffer | undefined): Promise<Buffer> {
  const { program, mostPixels } = settings.images;
  const env = { ...programEnvironment(), MAGICK_LIMIT_PIXELS: String(mostPixels) };
  const limits = { timeout: patience, killSignal: 'SIGKILL', maxBuffer: largestAnswer } as const;
  return new Promise((resolve, reject) => {
    const run = execFile(program, args, { env, ...limits, encoding: 'buffer' }, (error, stdout, stderr) => {
      if (!error) return resolve(stdout);
      if (error.code === 'ENOENT')
        reject(new Error(`The image tool "${program}" is missing. Install GraphicsMagick.`));
      else if (error.killed) reject(new Error('The picture takes too long, or is too large'));
      else reject(new Error(`The image tool has failed: ${String(stderr).trim() || error.message}`));
    });
    run.stdin!.on('error', () => {}); // it ended before it had read all, and says itself why
    run.stdin!.end(input);
  });
}

/** A drawing can show another picture, or come from a file: neither would have been asked about. */
function checkDrawings(args: string[]): void {
  for (const [i, drawing] of args.entries()) {
    if (args[i - 1] !== '-draw') continue;
    const outsideTexts = drawing.replace(/"(\\[^]|[^"\\])*"|'(\\[^]|[^'\\])*'/g, '');
    if (/^\s*@|\bimage\b/i.test(outsideTexts)) throw new Error('A drawing may not name files');
  }
}

/**
 * A picture as the tool takes it: with its format, told from its first bytes, before the path. The tool would otherwise find
 * out by itself, and draw whatever a drawing in disguise names.
 */
export function pictureAt(place: string): string {
  const bytes = new Uint8Array(tellingBytes);
  const file = openSync(place, 'r');
  try {
    readSync(file, bytes);
  } finally {
    closeSync(file);
  }
  const format = formatOf(bytes);
  if (!format) throw new Error(`${place} is no picture`);
  // In a name, these two stand for other files.
  if (/[*?]/.test(place)) throw new Error('The name of a picture may hold neither "*" nor "?"');
  return `${format}:${place}`;
}

/** Gives a picture another format. */
export const recode = (picture: Buffer, from: string, to: string): Promise<Buffer> =>
  runTool(['convert', `${from}:-`, `${to}:-`], picture);

/** One picture with what is set on it, as the package keeps it. */
export interface ToolPicture {
  source: string;
  outname?: string;
  _outputFormat: string | null;
  _in: unknown[];
  _out: unknown[];
  in(...args: unknown[]): this;
  out(...args: unknown[]): this;
  args(): unknown[];
  [operation: string]: any;
}

type MakePicture = new (source: string | number, height?: number, color?: string) => ToolPicture;
let Picture: MakePicture | undefined;

/** Loads the package on first use. Its pictures leave the running to `runTool`. */
export function toolPictures(): MakePicture {
  if (Picture) return Picture;
  const library = createRequire(import.meta.url)('gm') as { subClass(options: object): MakePicture };
  const Made = library.subClass({ nativeAutoOrient: true });
  type Done = (error: unknown, answer?: string) => void;
  Made.prototype._spawn = function (this: ToolPicture, args: unknown[], _whole: boolean, done: Done) {
    const given = args.filter((argument) => argument !== undefined && argument !== '');
    Promise.resolve()
      .then(() => runTool(given))
      .then(
        (answer) => done.call(this, null, String(answer)),
        (error: unknown) => done.call(this, error),
      );
    return this;
  };
  Picture = Made;
  return Made;
}
