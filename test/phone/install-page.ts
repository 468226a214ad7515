import { strToU8, zipSync } from 'fflate';
import { findFolder, moveFolder, removeFolder } from '../../src/native/apps/folders.ts';
import { findInstalled, install, uninstall } from '../../src/native/apps/install.ts';
import { writeFile } from '../../src/web/files/entries.ts';
import { openRoot } from '../../src/web/files/sandbox.ts';
import { lend } from '../../src/web/phone/host.ts';
import '../../src/web/phone/unpack.ts';

/** The launcher's installations in a browser's page. What a download brings is up to the test. */

const app = (version: string): Uint8Array =>
  zipSync({ 'client/offlineLocal.html': strToU8(version), 'server/app.js': strToU8('') });

const downloads: Record<string, () => Uint8Array> = {
  'one.zip': () => app('one'),
  'two.zip': () => app('two'),
  'cut.zip': () => app('cut').subarray(0, 150),
  'page.zip': () => strToU8('<html>Bad gateway</html>'),
  'other.zip': () => zipSync({ 'readme.txt': strToU8('nothing') }),
  'missing.zip': () => {
    throw new Error('INVALID_URL_ERR');
  },
};

lend({
  files: {
    root: (kind) => openRoot(kind === 'data' ? 'permanent' : 'temp'),
    addressOf: (entry) => entry.toURL(),
  },
  transfer: {
    download: async (url, to) => writeFile(to, new Blob([downloads[url]!() as BlobPart])),
    upload: () => Promise.reject(new Error('Nothing is sent')),
  },
});

async function tell<T>(work: Promise<T>): Promise<T | string> {
  return work.catch((error: Error) => error.message);
}

export const installs = {
  /** Installs a build, and tells how that ended and which one lies there then. */
  async install(name: string, url: string): Promise<unknown[]> {
    const outcome = await tell(install(name, { url, version: '1', buildDate: url }));
    return [outcome ?? 'installed', (await findInstalled(name))?.build?.url];
  },
  /** Leaves the phone as a swap does that ends after its first rename, or before it clears away. */
  async cutSwap(name: string, after: 'first' | 'second'): Promise<string | undefined> {
    const old = await findFolder(`apps/${name}`);
    await moveFolder(old!, 'replaced', name);
    if (after === 'second') await install(name, { url: 'two.zip', version: '1', buildDate: 'two.zip' });
    const found = await findInstalled(name);
    return (await findFolder(`replaced/${name}`)) ? 'not cleared' : found?.build?.url;
  },
  uninstall: (name: string) => tell(uninstall(name)),
  folders: async (...paths: string[]) => {
    const found = await Promise.all(paths.map((path) => findFolder(path)));
    return paths.filter((_, i) => found[i]);
  },
  clear: () => Promise.all(['apps', 'fs', 'liveupdate', 'replaced'].map((path) => removeFolder(path))),
};
Object.assign(globalThis, { installs });
