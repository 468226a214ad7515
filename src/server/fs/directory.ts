import { run, settled, type Resumer, type Waiting } from '../../shared/coroutine.ts';
import type { DirectoryRef, StorageKind } from '../../shared/files/contract.ts';
import { besidePath, normalizePath } from '../../shared/files/paths.ts';
import { publish } from '../core/namespace.ts';
import { making, type File, type Made } from './file.ts';
import type { FS } from './fs.ts';

/** One folder; an empty path stands for the root of its type. */
export class Directory implements DirectoryRef {
  declare readonly fs: FS;
  declare type: StorageKind;
  declare private _path: string;

  constructor(fs: FS, type?: StorageKind, path = '') {
    Object.defineProperties(this, { fs: { value: fs }, _path: { value: '', writable: true } });
    this.type = type || 'permanent';
    this.path = path.replace(/[/\\]$/, '');
  }

  get kind(): 'directory' {
    return 'directory';
  }

  /** Relative to the root of the folder's type. A path that climbs above it is refused. */
  get path(): string {
    return this._path;
  }
  set path(path: string) {
    this._path = normalizePath(path);
  }

  getDebugInfo(): object {
    return { _class: 'Directory', path: this.path, type: this.type };
  }
  toJSON(): object {
    return Object.assign({}, this, { path: this.path });
  }

  /** Creates the folder with all that are missing above it. */
  *create(): Waiting<void> {
    yield* settled(this.fs.perform('mkDir', this));
  }
  *exists(): Waiting<boolean> {
    return yield* settled(this.fs.perform('dirExists', this));
  }

  /** Gives the folder another name in the folder that holds it. */
  *rename(newName: string): Waiting<void> {
    yield* settled(this.fs.perform('renameObject', this, newName));
    this.path = besidePath(this.path, newName);
  }

  /** Copies the folder with its content to another path of its type and gives the new folder. */
  copy(newPath: string, done?: Made<Directory>): Waiting<Directory> {
    const copy = this.fs.directory(newPath, this.type);
    return making(this.fs.perform('copyDir', this, copy), copy, done);
  }

  /** Lists the folder's files and folders; with a depth also those of so many levels below. */
  list(
    depth?: number | Resumer<(File | Directory)[]>,
    done?: Resumer<(File | Directory)[]>,
  ): Waiting<(File | Directory)[]> {
    if (typeof depth === 'function') return this.list(0, depth);
    const work = this.listing(depth ?? 0);
    if (done) run(work, done);
    return work;
  }
  private *listing(depth: number): Waiting<(File | Directory)[]> {
    const entries = yield* settled(this.fs.perform('readDirectory', this, depth));
    return entries.map(({ path, type }) =>
      type === 'file' ? this.fs.file(path, this.type) : this.fs.directory(path, this.type),
    );
  }

  /** Packs the folder's content into an archive beside it and gives that. */
  zip(done?: Made<File>): Waiting<File> {
    const archive = this.fs.file(`${this.path}.zip`, this.type);
    return making(this.fs.perform('zipDirectory', this, archive), archive, done);
  }

  /** Removes the folder with its content; a missing one is no error. */
  *remove(): Waiting<void> {
    yield* settled(this.fs.perform('removeDirRecursive', this));
  }
}
publish('Directory', Directory);
