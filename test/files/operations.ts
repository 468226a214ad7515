/*
 * Holds a table of file and folder operations with their expected results, and runs it on whatever
 * FS it is given. runCases gives each case an empty folder, drives its generator through `outcome`
 * and stores a value or an error message at the index of the case. The generators at the end serve
 * the cases: they prepare files, list names and turn thrown errors into values, so one case can
 * gather several failures.
 */
import type { Waiting } from '../../src/shared/coroutine.ts';
import { isMissing } from '../../src/shared/files/contract.ts';
import type { Directory } from '../../src/server/fs/directory.ts';
import type { File } from '../../src/server/fs/file.ts';
import type { FS } from '../../src/server/fs/fs.ts';
import { outcome } from './outcome.ts';

/**
 * What app code does with files, and what it gets: the same on every file system. The cases run where the file system
 * runs, so a page can take them too; their results are plain data.
 */
export interface Case {
  name: string;
  /**
   * `home` exists and is empty when the case starts; a case that throws yields the message of its
   * error as its result.
   */
  run: (fs: FS, home: Directory) => Waiting<unknown>;
  gives: unknown;
  /** What a launcher answers, where it does not do it. */
  shell?: string;
}

/**
 * Used as `shell` by cases that a launcher refuses as a whole, because one refused operation ends
 * the generator.
 */
const refused = 'Method not supported inside shell';

export const cases: Case[] = [
  {
    name: 'text comes back as it was written, also when it was written in parts',
    *run(fs, home) {
      const file = yield* write(fs, `${home.path}/a.txt`, 'Più su: 🚵 ');
      yield* file.append();
      yield* file.write('e giù\n');
      yield* file.close();
      // The length counts bytes, not characters: each "ù" takes 2 and the cyclist 4, which makes
      // 21.
      return [yield* file.readAll(), yield* file.length(), file.encoding];
    },
    gives: ['Più su: 🚵 e giù\n', 21, 'utf-8'],
  },
  {
    name: 'a file created again starts from nothing',
    *run(fs, home) {
      yield* write(fs, `${home.path}/a.txt`, 'a long old text');
      // The new text is shorter than the old one, so a create that did not truncate would leave a
      // tail.
      return yield* (yield* write(fs, `${home.path}/a.txt`, 'new')).readAll();
    },
    gives: 'new',
  },
  {
    name: 'writes that nobody waits for keep their order, and are done when the file is closed',
    *run(fs, home) {
      // Texts shrink from 29,000 filling characters to none, so later writes would finish first if
      // they ran side by side.
      const texts = Array.from({ length: 30 }, (_, i) => `${i} ${'x'.repeat((29 - i) * 1000)}\n`);
      const file = fs.file(`${home.path}/a.txt`);
      yield* file.create();
      // Without yield* nothing drives these writes: the call itself has to start or queue them,
      // and close has to wait for them.
      for (const text of texts) file.write(text);
      yield* file.close();
      return (yield* file.readAll()) === texts.join('');
    },
    gives: true,
  },
  {
    name: 'of a byte buffer the asked part is written, at the asked place',
    *run(fs, home) {
      const file = fs.file(`${home.path}/a.bin`);
      yield* file.create();
      // Offset 2 and length 3 give 2, 3, 4, and the next write adds 10, 11. Then 50, 51 go to
      // position 1, with null for offset and length meaning the whole buffer. The last write has
      // no position and goes on behind them, so 60 lands at index 3 and 11 remains.
      yield* file.write(bytes(0, 10), 2, 3);
      yield* file.write(bytes(10, 12));
      yield* file.write(bytes(50, 52).buffer, null, null, 1);
      yield* file.write(bytes(60, 61));
      yield* file.close();
      yield* file.open();
      const whole = yield* file.read();
      yield* file.close();
      return [...whole!];
    },
    gives: [2, 50, 51, 60, 11],
  },
  {
    name: 'reading goes on where it ended, or starts at an offset, and ends with the file',
    *run(fs, home) {
      const file = yield* write(fs, `${home.path}/a.bin`, bytes(0, 25));
      yield* file.open();
      const read = [];
      // Pairs are length and offset. The third read is short, with 5 bytes left, and the fourth
      // finds the end. [2, 3] jumps back to bytes 3 and 4, and the empty pair then reads the rest
      // from 5.
      for (const [length, offset] of [[10], [10], [10], [10], [2, 3], [], [0, 25]] as const) {
        read.push(yield* ended(file.read(length, offset)));
      }
      yield* file.close();
      // The file is closed by now, yet the message is about the length, so the length has to be
      // checked first.
      return [...read, yield* failure(file.read(-1))];
    },
    gives: [[0, 9], [10, 19], [20, 24], 'end', [3, 4], [5, 24], 'end', 'Length must be greater than 0'],
  },
  {
    name: 'lines come one by one until somebody has enough',
    *run(fs, home) {
      // Holds an empty line, a line ending in "\r\n" and a last line with no ending; each must
      // reach the callback.
      const file = yield* write(fs, `${home.path}/a.txt`, '0\n\nperché\r\nlast');
      const all: string[] = [];
      const some: string[] = [];
      yield* file.open();
      yield* file.readLine((line) => all.push(line.trimEnd()));
      yield* file.close();
      yield* file.open();
      yield* file.readLine((line) => {
        some.push(line.trimEnd());
        // Called from inside the callback, this must stop the reading before a third line is
        // delivered.
        if (some.length === 2) file.break();
      });
      yield* file.close();
      return [all, some];
    },
    gives: [
      ['0', '', 'perché', 'last'],
      ['0', ''],
    ],
    shell: refused,
  },
  {
    name: 'other encodings come back too',
    *run(fs, home) {
      const texts = [];
      // "è" lies above 127, so 'ascii' must not cut characters to seven bits. The base64 text
      // stands for bytes that are not text.
      for (const [encoding, text] of [
        ['ucs2', 'è 🚵\nx'],
        ['ascii', 'caffè'],
        ['base64', 'AAEC/w=='],
      ] as const) {
        const file = yield* write(fs, `${home.path}/${encoding}`, text, encoding);
        texts.push(yield* file.readAll());
      }
      return texts;
    },
    gives: ['è 🚵\nx', 'caffè', 'AAEC/w=='],
  },
  {
    name: 'a copy holds the same bytes, and a file copied onto itself keeps its own',
    *run(fs, home) {
      const file = yield* write(fs, `${home.path}/a.txt`, 'text');
      yield* write(fs, `${home.path}/b.txt`, 'something much longer');
      const copy = yield* file.copy(`${home.path}/b.txt`);
      // Source and target are the same file here; emptying the target before reading the source
      // would lose the text.
      const same = yield* file.copy(`${home.path}/a.txt`);
      return [yield* copy.readAll(), yield* same.readAll()];
    },
    gives: ['text', 'text'],
  },
  {
    name: 'a renamed file replaces the one of its new name; a name is no path',
    *run(fs, home) {
      const file = yield* write(fs, `${home.path}/a.txt`, 'text');
      yield* write(fs, `${home.path}/b.txt`, 'old');
      yield* file.rename('b.txt');
      const refusals = [];
      // A refused rename must also leave `file.path` alone, since the path and the content are
      // read through the same object afterwards.
      for (const name of ['../c.txt', 'x/c.txt', '..', '']) refusals.push(yield* fails(file.rename(name)));
      return [file.path.slice(home.path.length), yield* file.readAll(), yield* names(home), refusals];
    },
    gives: ['/b.txt', 'text', ['b.txt'], [true, true, true, true]],
  },
  {
    name: 'a missing file is an error in the place of each answer',
    *run(fs, home) {
      const file = fs.file(`${home.path}/none.txt`);
      const errors = [];
      for (const operation of ['open', 'readAll', 'remove', 'length', 'dateTime'] as const) {
        errors.push(isMissing(yield* errorOf(file[operation]())));
      }
      // The folder above is missing too, and create must report that instead of making it.
      const orphan = fs.file(`${home.path}/none/a.txt`);
      return [yield* file.exists(), errors, isMissing(yield* errorOf(orphan.create()))];
    },
    gives: [false, [true, true, true, true, true], true],
  },
  {
    name: 'a file that was not opened is neither read nor written',
    *run(fs, home) {
      const file = yield* write(fs, `${home.path}/a.txt`, 'text');
      // write has closed the file. For read any error will do, for write the message is fixed.
      return [yield* fails(file.read()), yield* failure(file.write('x'))];
    },
    gives: [true, 'File not open for write'],
  },
  {
    name: 'folders are made with all above them, listed by level, copied, renamed and removed',
    *run(fs, home) {
      const deep = fs.directory(`${home.path}/a/b/c`);
      yield* deep.create();
      // Creating a folder that exists is no error, and neither is removing one that is gone, as
      // the second remove below shows.
      yield* deep.create();
      yield* write(fs, `${home.path}/a/x.txt`, 'x');
      yield* write(fs, `${home.path}/a/b/y.txt`, 'y');
      const top = fs.directory(`${home.path}/a`);
      // Without a depth the direct entries are listed; depth 1 goes one level further, to 'b/c/'
      // and 'b/y.txt'.
      const levels = [yield* names(top), yield* names(top, 1)];
      const copy = yield* top.copy(`${home.path}/d`);
      yield* top.remove();
      yield* top.remove();
      yield* copy.rename('e');
      return [...levels, yield* names(home, 9), yield* top.exists(), yield* copy.exists()];
    },
    gives: [
      ['b/', 'x.txt'],
      ['b/', 'b/c/', 'b/y.txt', 'x.txt'],
      ['e/', 'e/b/', 'e/b/c/', 'e/b/y.txt', 'e/x.txt'],
      false,
      true,
    ],
  },
  {
    name: 'an archive gives back what was packed',
    *run(fs, home) {
      yield* fs.directory(`${home.path}/in/deep`).create();
      yield* write(fs, `${home.path}/in/a.txt`, 'first');
      yield* write(fs, `${home.path}/in/deep/è.txt`, 'second');
      // With no target named, the archive stands beside the folder and takes its name: 'in'
      // becomes 'in.zip'.
      const archive = yield* fs.directory(`${home.path}/in`).zip();
      const out = yield* archive.unzip(`${home.path}/out`);
      const texts = [];
      for (const entry of yield* out.list(9)) {
        if (entry.kind === 'file') texts.push(yield* entry.readAll());
      }
      return [archive.path.slice(home.path.length), texts.sort()];
    },
    gives: ['/in.zip', ['first', 'second']],
    shell: refused,
  },
  {
    name: 'no path leads out of its root',
    // oxlint-disable-next-line require-yield -- like the other cases
    *run(fs) {
      // fs.file itself must throw, before any access to the disk. 'a/../../x' goes down one level
      // and up two, so it ends outside although it starts inside.
      const paths = ['../x', 'a/../../x', '/../x', 'a\0b', '..\\x'];
      return paths.map((path) => {
        try {
          return fs.file(path).path;
        } catch (error) {
          // The first 12 characters are exactly 'Invalid path'; whatever follows in the message is
          // not compared.
          return (error as Error).message.slice(0, 12);
        }
      });
    },
    gives: Array(5).fill('Invalid path'),
  },
];

/** Runs all cases, each in a folder of its own, and gives what each gave or the message of its error. */
export async function runCases(fs: FS): Promise<unknown[]> {
  const results: unknown[] = [];
  for (const [i, { run: body }] of cases.entries()) {
    const home = fs.directory(`case${i}`);
    const work = function* (): Waiting<unknown> {
      // A folder left by an earlier run would spoil the case, and remove accepts a missing one.
      yield* home.remove();
      yield* home.create();
      return yield* body(fs, home);
    };
    const result = await outcome(work());
    // A message is plain data and can be compared with `gives`; the loop then goes on with the
    // next case.
    results.push(result instanceof Error ? result.message : result);
  }
  return results;
}

function* write(fs: FS, path: string, data: string | Uint8Array, encoding?: string): Waiting<File> {
  const file = fs.file(path);
  // create leaves the file open for writing, so no open is needed; the caller gets the file
  // closed.
  yield* file.create(encoding);
  yield* file.write(data);
  yield* file.close();
  return file;
}

/**
 * `to` is not included: bytes(50, 52) holds 50 and 51.
 */
const bytes = (from: number, to: number): Uint8Array =>
  Uint8Array.from({ length: to - from }, (_, i) => from + i);

/** The names below a folder, in order, with a "/" behind those of folders. */
function* names(folder: Directory, depth?: number): Waiting<string[]> {
  const entries = yield* folder.list(depth);
  return entries
    .map(({ path, kind }) => path.slice(folder.path.length + 1) + (kind === 'file' ? '' : '/'))
    .sort();
}

/**
 * Gives undefined when the work succeeds; its result is dropped.
 */
function* errorOf(work: Waiting<unknown>): Waiting<Error | undefined> {
  try {
    yield* work;
  } catch (error) {
    return error as Error;
  }
  return undefined;
}

function* failure(work: Waiting<unknown>): Waiting<string | undefined> {
  return (yield* errorOf(work))?.message;
}

function* fails(work: Waiting<unknown>): Waiting<boolean> {
  return (yield* errorOf(work)) !== undefined;
}

/** The first and the last byte that were read; the end of the file is no data or an error that says so. */
function* ended(work: Waiting<Uint8Array | undefined>): Waiting<unknown> {
  try {
    const data = yield* work;
    return data ? [data[0], data.at(-1)] : 'end';
  } catch (error) {
    // Other errors are returned, not thrown, so they show up in the list of reads beside the good
    // ones.
    return (error as Error).message === 'File EOF' ? 'end' : error;
  }
}
