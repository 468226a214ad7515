import { strToU8, zipSync } from 'fflate';
import '../../src/plugins/shelldriverhandler/phone.ts';
import '../../src/web/phone/unpack.ts';
import { PhoneApp } from '../setup/phone-app.ts';
import './page-phone.ts';

/** Two apps of a launcher that ask for files as their drivers do. */
const apps = { club: new PhoneApp('Club'), other: new PhoneApp('Other') };
type Name = keyof typeof apps;

const file = (path: string, id?: string, type = 'permanent') => ({ _t: 'File', path, type, id });
const folder = (path: string, type = 'permanent') => ({ _t: 'Directory', path, type });

async function ask(name: Name, cid: string, ...args: unknown[]): Promise<unknown[]> {
  const cnt = { nid: 'n1', cid, args: [...args, 7] };
  const { result } = await apps[name].ask('shelldriverhandler', 'exec', cnt);
  return result.args;
}

/** Asks for everything in one turn, as an app does that waits for nothing. */
const store = async (name: Name, path: string, ...texts: unknown[]): Promise<unknown[][]> =>
  Promise.all([
    ask(name, 'createFile', file(path, path)),
    ...texts.map((text) => ask(name, 'write', file(path, path), text, null, null, null)),
    ask(name, 'close', file(path, path)),
  ]);

export const handler = {
  apps,
  file,
  folder,
  ask,
  store,
  storeArchive: (name: Name, path: string, names: string[]) =>
    store(name, path, zipSync(Object.fromEntries(names.map((one) => [one, strToU8(one)])))),
};
Object.assign(globalThis, { handler });
