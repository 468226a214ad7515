import { settled, type Waiting } from '../shared/coroutine.ts';
import { isOffline } from './core/host.ts';
import { publish } from './core/namespace.ts';
import type { File } from './fs/file.ts';

export interface CsvResults<Row = any> {
  data: Row[];
  errors: { type: string; code: string; message: string; row?: number }[];
  meta: { delimiter: string; fields?: string[]; [name: string]: unknown };
}

/** The parser's own settings; these are used here. */
export interface CsvConfig {
  complete?: (results: CsvResults, input?: unknown) => void;
  error?: (error: Error) => void;
  [name: string]: unknown;
}

export interface CsvParser {
  parse(content: unknown, config?: CsvConfig): CsvResults;
  unparse(data: readonly unknown[], config?: object): string;
}

/** How a process gets its parser, which loads on first use. */
export interface CsvPlace {
  /** A server process has it at once. */
  require?: () => CsvParser;
  /** A page has to fetch it. */
  fetch?: () => Promise<CsvParser>;
  /** Opens a file as a stream of text, where there are streams; nothing when its path is refused. */
  openText?: (file: File) => { destroy(): void } | undefined;
}

const notReady = "Paparse isn't initialized";

/** Reads and writes CSV. In a page `init` has to come first. */
export class Papaparse {
  /** What the entry, or the server's services, have handed in. */
  static place: CsvPlace = {};
  /** One for all objects. */
  private static parser?: CsvParser | undefined;

  readonly runOnNode: boolean;

  constructor(_app?: unknown) {
    this.runOnNode = !isOffline();
    if (this.runOnNode) Papaparse.parser ??= Papaparse.place.require?.();
  }

  *init(): Waiting<void> {
    if (this.runOnNode || Papaparse.parser) return;
    Papaparse.parser = yield* settled(Papaparse.place.fetch!());
  }

  /**
   * Reads a text. Without the setting `delimiter` the parser guesses it, and a text of two columns with ";" that ends in a
   * line break looks to it like one column, unless `skipEmptyLines` is set.
   */
  parseString(text: string, config?: CsvConfig): CsvResults {
    return this.ready().parse(text, config);
  }

  unparse(data: readonly unknown[], config?: object): string {
    return this.ready().unparse(data, config);
  }

  /** Reads a file, piece by piece where there are streams. The results also stand for errors in the content. */
  *parseFile(file: File, config?: CsvConfig): Waiting<CsvResults> {
    const parser = this.ready();
    const settings = config ?? {};
    const { openText } = Papaparse.place;
    const stream = openText?.(file);
    if (openText && !stream) throw new Error('Invalid path');
    const content = stream ?? (yield* file.readAll());
    try {
      return yield* settled(
        new Promise<CsvResults>((resolve, reject) => {
          settings.complete = resolve;
          const { error: told } = settings;
          // The parser keeps errors to itself, those of the app's own `step` too, when nobody takes them.
          parser.parse(content, {
            ...settings,
            error(error) {
              reject(error);
              told?.(error);
            },
          });
        }),
      );
    } finally {
      stream?.destroy(); // a preview leaves the rest unread
    }
  }

  private ready(): CsvParser {
    if (!Papaparse.parser) throw new Error(notReady);
    return Papaparse.parser;
  }
}
publish('Papaparse', Papaparse);
