/*
 * Offers files and folders with the callback methods of entries, built on the browser's handles
 * and their promises. openPrivateRoot makes the root, and folders make their children with
 * themselves as parent, from which path and address follow. Most callback methods start
 * asynchronous work and hand its promise to tell. A move is a copy followed by a removal, and a
 * writer reports the end of each change through its handlers.
 */
import type { DirectoryEntry, Entry, FileEntry, FileWriter } from './entries.ts';

/** The file system of entries, which few browsers have, on the one that all of them lend to pages. */

type Ok<T> = (value: T) => void;
type Fail = (error: unknown) => void;

const tell = <T>(work: Promise<T>, ok: Ok<T>, fail: Fail): void => void work.then(ok, fail);

/** Pages without a secure address have no files, and in older browsers only workers write them. */
const isWritable = (): boolean =>
  typeof FileSystemFileHandle === 'function' && 'createWritable' in FileSystemFileHandle.prototype;

/** Opens a folder with this name as if it were the root of a file system. */
export async function openPrivateRoot(name: string): Promise<DirectoryEntry> {
  // namedError passes a plain Error on unchanged, so this one already has the form that a
  // DOMException would be turned into.
  if (!isWritable()) throw new Error('NOT_SUPPORTED_ERR');
  const origin = await navigator.storage.getDirectory();
  return new PrivateFolder(await origin.getDirectoryHandle(name, { create: true }));
}

abstract class PrivateEntry<H extends FileSystemHandle> {
  readonly handle: H;
  /** The root has none. */
  readonly parent: PrivateFolder | undefined;
  readonly fullPath: string;
  readonly address: string;

  constructor(handle: H, parent?: PrivateFolder) {
    this.handle = handle;
    this.parent = parent;
    // The root's path is "/", whose slash is cut before joining, so children get "/docs" and then
    // "/docs/a.txt". The address also holds the root's own name, so equal paths under two roots
    // still differ there, and move and copy compare addresses.
    this.fullPath = parent ? `${parent.fullPath.replace(/\/$/, '')}/${handle.name}` : '/';
    this.address = `${parent?.address ?? `filesystem:${location.origin}`}/${handle.name}`;
  }

  get isFile(): boolean {
    return this.handle.kind === 'file';
  }
  toURL(): string {
    return this.address;
  }
  getParent(ok: Ok<DirectoryEntry>): void {
    ok(this.parent ?? (this as unknown as DirectoryEntry));
  }
  copyTo(parent: DirectoryEntry, name: string, ok: Ok<Entry>, fail: Fail): void {
    tell(this.copy(parent as PrivateFolder, name), ok, fail);
  }
  moveTo(parent: DirectoryEntry, name: string, ok: Ok<Entry>, fail: Fail): void {
    tell(this.move(parent as PrivateFolder, name), ok, fail);
  }
  remove(ok: Ok<void>, fail: Fail): void {
    tell(this.drop(), ok, fail);
  }

  /** Not every browser moves files, and none moves folders. */
  private async move(parent: PrivateFolder, name: string): Promise<Entry> {
    // Must come before the copy: a file moved onto itself would otherwise be removed by the drop
    // that follows. That drop is reached only after a whole copy, so a failed one leaves the
    // original.
    if (`${parent.address}/${name}` === this.address) return this as unknown as Entry;
    const moved = await this.copy(parent, name);
    await this.drop(true);
    return moved;
  }
  protected async drop(recursive = false): Promise<void> {
    // Without recursive, the browser refuses to remove a folder that has content. The root has no
    // parent and stays.
    await this.parent?.handle.removeEntry(this.handle.name, { recursive });
  }
  abstract copy(parent: PrivateFolder, name: string): Promise<Entry>;
  abstract getMetadata(ok: Ok<{ modificationTime: Date; size: number }>, fail: Fail): void;
}

class PrivateFile extends PrivateEntry<FileSystemFileHandle> implements FileEntry {
  file(ok: Ok<Blob>, fail: Fail): void {
    tell(this.handle.getFile(), ok, fail);
  }
  getMetadata(ok: Ok<{ modificationTime: Date; size: number }>, fail: Fail): void {
    const read = async () => {
      const { lastModified, size } = await this.handle.getFile();
      return { modificationTime: new Date(lastModified), size };
    };
    tell(read(), ok, fail);
  }
  createWriter(ok: Ok<FileWriter>, fail: Fail): void {
    tell(
      this.handle.getFile().then(({ size }) => new PrivateWriter(this.handle, size)),
      ok,
      fail,
    );
  }
  /** The new content shows when it is whole. */
  async copy(parent: PrivateFolder, name: string): Promise<Entry> {
    const copy = await parent.handle.getFileHandle(name, { create: true });
    const content = await this.handle.getFile();
    // pipeTo closes the stream at its end, and only then does the content replace what a file of
    // that name held. A failure on the way aborts the stream and keeps the old content.
    await content.stream().pipeTo(await copy.createWritable());
    return new PrivateFile(copy, parent);
  }
}

class PrivateFolder extends PrivateEntry<FileSystemDirectoryHandle> implements DirectoryEntry {
  getFile(path: string, { create = false }: { create?: boolean }, ok: Ok<FileEntry>, fail: Fail): void {
    const find = async (): Promise<FileEntry> => {
      const [folder, name] = await this.walkTo(path);
      return new PrivateFile(await folder.handle.getFileHandle(name, { create }), folder);
    };
    tell(find(), ok, fail);
  }
  getDirectory(
    path: string,
    { create = false }: { create?: boolean },
    ok: Ok<DirectoryEntry>,
    fail: Fail,
  ): void {
    const find = async (): Promise<DirectoryEntry> => {
      const [folder, name] = await this.walkTo(path);
      return folder.enter(name, create);
    };
    tell(find(), ok, fail);
  }
  getMetadata(_ok: Ok<never>, fail: Fail): void {
    fail(new DOMException('Browsers keep no time of a folder', 'NotSupportedError'));
  }
  createReader(): ReturnType<DirectoryEntry['createReader']> {
    let isRead = false;
    return {
      readEntries: (ok, fail) => {
        // The first call gives the whole folder and later ones an empty list, which is the end
        // that entriesIn waits for.
        tell(isRead ? Promise.resolve([]) : this.list(), ok, fail);
        isRead = true;
      },
    };
  }
  removeRecursively(ok: Ok<void>, fail: Fail): void {
    tell(this.drop(true), ok, fail);
  }

  private async list(): Promise<PrivateEntry<FileSystemHandle>[]> {
    const found: PrivateEntry<FileSystemHandle>[] = [];
    for await (const handle of this.handle.values()) {
      found.push(
        handle.kind === 'file'
          ? new PrivateFile(handle as FileSystemFileHandle, this)
          : new PrivateFolder(handle as FileSystemDirectoryHandle, this),
      );
    }
    return found;
  }
  private async enter(name: string, create = false): Promise<PrivateFolder> {
    return new PrivateFolder(await this.handle.getDirectoryHandle(name, { create }), this);
  }
  /** The folder in which a path ends, and the name there. */
  private async walkTo(path: string): Promise<[PrivateFolder, string]> {
    // "/docs/./a.txt" becomes "docs" and "a.txt", counted from this folder even with a slash in
    // front. Folders on the way are opened but not made, so create concerns the last name alone;
    // makeFolderIn therefore goes name by name.
    const names = path.split('/').filter((name) => name && name !== '.');
    const last = names.pop() ?? '';
    let folder: PrivateFolder = this;
    for (const name of names) folder = await folder.enter(name);
    return [folder, last];
  }
  async copy(parent: PrivateFolder, name: string): Promise<Entry> {
    // The copy is made before the list is read, so a folder copied into itself would find its own
    // copy there and never finish. The closing slashes keep "/docs2" from counting as inside
    // "/docs".
    if (`${parent.address}/`.startsWith(`${this.address}/`)) {
      throw new DOMException('No folder holds a copy of itself', 'InvalidModificationError');
    }
    // An existing folder of this name is kept and filled: files with equal names are overwritten,
    // others stay.
    const copy = await parent.enter(name, true);
    for (const entry of await this.list()) await entry.copy(copy, entry.handle.name);
    return copy;
  }
}

/** Each write is done when it has ended, as whoever waits for it expects. */
class PrivateWriter implements FileWriter {
  readonly handle: FileSystemFileHandle;
  length: number;
  position = 0;
  error: unknown = null;
  onerror: (() => void) | null = null;
  onwriteend: (() => void) | null = null;

  constructor(handle: FileSystemFileHandle, length: number) {
    this.handle = handle;
    this.length = length;
  }
  seek(position: number): void {
    this.position = position;
  }
  truncate(size: number): void {
    this.change((file) => file.truncate(size), size);
  }
  write(data: Blob): void {
    // The position is taken now, since the stream opens later and this.position has moved on by
    // then. With length 10, 3 bytes at 2 leave the length at 10, and 3 bytes at 9 make it 12.
    const { position } = this;
    const end = position + data.size;
    this.position = end;
    this.change((file) => file.write({ type: 'write', position, data }), Math.max(this.length, end));
  }

  private change(act: (file: FileSystemWritableFileStream) => Promise<void>, length: number): void {
    const work = async (): Promise<void> => {
      // Without keepExistingData the stream would start empty and a write in the middle would lose
      // the rest. The change takes effect at close, so the length follows it. Two changes at once
      // would each start from the old content and the later close would win, so callers must await
      // each.
      const file = await this.handle.createWritable({ keepExistingData: true });
      await act(file);
      await file.close();
      this.length = length;
    };
    void work()
      .catch((error: unknown) => {
        // The error is set before onerror, and onwriteend comes last after success and failure
        // alike: written notes the failure in the first handler and settles in the second.
        this.error = error;
        this.onerror?.();
      })
      .then(() => this.onwriteend?.());
  }
}
