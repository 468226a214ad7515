import '../../src/plugins/camera/phone.ts';
import { ask, writeFile, type FileEntry } from '../../src/web/files/entries.ts';
import { appFile } from '../../src/web/phone/app-files.ts';
import { lend, phone } from '../../src/web/phone/host.ts';
import { lendLauncher, PhoneApp } from '../setup/phone-app.ts';
import './page-phone.ts';

/** A phone whose camera always gives its pictures the same name. */
const calls: unknown[][] = [];
async function take(): Promise<FileEntry> {
  const folder = await phone.files.root('cache');
  const file = await ask<FileEntry>((ok, fail) => folder.getFile('photo.jpg', { create: true }, ok, fail));
  await writeFile(file, new Blob(['picture']));
  return file;
}
lend({
  camera: {
    getPicture(options) {
      calls.push(['picture', options]);
      return options['fails'] ? Promise.reject('No Image Selected') : take();
    },
    getScreenshot(...options) {
      calls.push(['screenshot', ...options]);
      return take();
    },
  },
  gallery: {
    async save(picture) {
      if (typeof picture === 'string') return void calls.push(['save', picture]);
      const content = await ask<Blob>((ok, fail) => picture.file(ok, fail));
      calls.push(['save', /^temp.+\.jpg$/.test(picture.fullPath.slice(1)), content.size]);
    },
  },
});
const [club, preview, online] = [new PhoneApp(), new PhoneApp('ideapp'), new PhoneApp('Online')];
lendLauncher(club, preview, online);
Object.assign(online, { isOnline: true, url: `${location.origin}/echo?x=1`, sid: 's1' });

export const camera = {
  club,
  preview,
  online,
  calls,
  readPicture: async (path: string): Promise<string> => {
    const file = await appFile('Club', path);
    return (await ask<Blob>((ok, fail) => file.file(ok, fail))).text();
  },
  /** All that an app was told since the last time, when so much has come. */
  told: async ({ sent }: PhoneApp, count: number): Promise<[id: string, content: any][]> => {
    while (sent.length < count) await new Promise((done) => setTimeout(done, 5));
    await new Promise((done) => setTimeout(done, 50)); // nothing more may follow
    return sent.splice(0).map(({ id, content }) => [id, content]);
  },
};
Object.assign(globalThis, { camera });
