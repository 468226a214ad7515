import { isPlainName } from '../../shared/files/paths.ts';
import { ask, writeFile } from '../../web/files/entries.ts';
import { escapedAddress } from '../../web/http/address.ts';
import { appFolder } from '../../web/phone/app-files.ts';
import { unpackFile } from '../../web/phone/archives.ts';
import { phone } from '../../web/phone/host.ts';
import { findFile, findFolder, makeFolder, moveFolder, newFile, readText, removeFolder } from './folders.ts';
import { buildOf, type Build } from './install-decision.ts';

/**
 * The packages of apps on the phone. A new one is unpacked beside the one that runs and takes its place by two renames, so
 * at every moment there is a whole package, or one that the next start puts back.
 *
 *   liveupdate/<name>.zip   what is being downloaded
 *   liveupdate/<name>/      what is being unpacked
 *   apps/<name>/            what starts
 *   replaced/<name>/        what started before, for as long as the swap takes
 */

/** The page with which a package starts, seen from its folder. */
export const startPage = 'client/offlineLocal.html';

/** Where the package lies that came with the launcher, seen from the launcher's page. */
export const shippedFolder = (name: string): string => `apps/${encodeURIComponent(name)}/`;

/** Tells inside a package which build it is: the stored list may be older than the files, if the swap was cut off. */
const label = 'build.json';

/** How long a download may bring nothing. */
const patience = 30_000;

export async function install(name: string, build: Build): Promise<void> {
  checkName(name);
  const zip = await newFile(await makeFolder('liveupdate'), `${name}.zip`);
  try {
    await download(build.url, zip);
    await removeFolder(`liveupdate/${name}`);
    const folder = await makeFolder(`liveupdate/${name}`);
    await unpackFile(zip, folder);
    if (!(await findFile(folder, startPage))) throw new Error('error unzipping app');
    await writeFile(await newFile(folder, label), new Blob([JSON.stringify(buildOf(build))]));
  } catch (error) {
    await removeFolder(`liveupdate/${name}`).catch(() => {}); // the first error counts
    throw error;
  } finally {
    await ask<void>((ok, fail) => zip.remove(ok, fail)).catch((error) => console.warn(zip.fullPath, error));
  }
  await createFs(name);
  await swap(name);
}

async function download(url: string, to: Parameters<typeof phone.transfer.download>[1]): Promise<void> {
  let last = Date.now();
  let timer: number | undefined;
  const stalled = new Promise((_, reject) => {
    timer = window.setInterval(() => {
      if (Date.now() - last > patience) reject(new Error('CONNECTION_ERR'));
    }, 1000);
  });
  let isOver = false;
  const progress = (): boolean => {
    last = Date.now();
    return !isOver;
  };
  try {
    await Promise.race([phone.transfer.download(escapedAddress(url), to, progress), stalled]);
  } finally {
    isOver = true;
    clearInterval(timer);
  }
}

async function swap(name: string): Promise<void> {
  const next = await findFolder(`liveupdate/${name}`);
  const old = await findFolder(`apps/${name}`);
  await removeFolder(`replaced/${name}`);
  if (old) await moveFolder(old, 'replaced', name);
  try {
    await moveFolder(next!, 'apps', name);
  } catch (error) {
    await putBack(name);
    throw error;
  }
  await removeFolder(`replaced/${name}`).catch((error) => console.warn('An old package stays:', error));
}

async function putBack(name: string): Promise<void> {
  const old = await findFolder(`replaced/${name}`);
  if (old && !(await findFolder(`apps/${name}`))) await moveFolder(old, 'apps', name);
}

export interface Installed {
  /** The address of the package's folder, ending in a slash. */
  address: string;
  build?: Build;
}

/** Finds an app's package, after it has finished or undone a swap that was cut off. */
export async function findInstalled(name: string): Promise<Installed | undefined> {
  await putBack(name);
  const folder = await findFolder(`apps/${name}`);
  if (!folder) return undefined;
  await removeFolder(`replaced/${name}`);
  const found = await findFile(folder, label);
  const address = phone.files.addressOf(folder);
  return found ? { address, build: JSON.parse(await readText(found)) as Build } : { address };
}

/** Makes sure that the app's own folders are there. */
export async function createFs(name: string): Promise<void> {
  checkName(name);
  await appFolder(name);
  await appFolder(name, 'cache');
}

/** Removes the app's own files. */
export async function cleanFs(name: string): Promise<void> {
  checkName(name);
  await removeFolder(`fs/${name}`);
  await removeFolder(`fs/${name}`, 'cache');
}

export async function uninstall(name: string): Promise<void> {
  checkName(name);
  if (!(await findFolder(`apps/${name}`))) throw new Error('NOT_FOUND_ERR');
  await removeFolder(`apps/${name}`);
  await cleanFs(name);
}

/** Other names would reach the folders of all apps. */
function checkName(name: string): void {
  if (!isPlainName(name)) throw new Error(`${name} is no name of an app`);
}
