import '../../src/plugins/media/browser.ts';
import '../../src/plugins/media/phone.ts';
import { emulations, type EmulatorRequest } from '../../src/shared/bridge/emulation.ts';
import { writeFile } from '../../src/web/files/entries.ts';
import { lend, type Sound } from '../../src/web/phone/host.ts';
import { appFolder } from '../../src/web/phone/app-files.ts';
import { PhoneApp } from '../setup/phone-app.ts';
import './page-phone.ts';

/** Sounds on a phone whose players only note what they are told, and in this browser. */
const calls: unknown[][] = [];
lend({
  media: {
    open(folder, path, onState) {
      const file = `${folder.fullPath}/${path}`;
      calls.push(['open', file]);
      const note =
        (name: string) =>
        (...args: unknown[]) => {
          calls.push([name, ...args]);
          if (name === 'play') onState(2);
          return name === 'duration' ? 12 : undefined;
        };
      // A promise asks everything that it is given whether it is one, too.
      const get = (_: object, name: string) => (name === 'then' ? undefined : note(name));
      return new Proxy({}, { get }) as Sound;
    },
  },
});

const events: unknown[][] = [];
const browserMedia = new emulations['Media']!({
  isNotSlave: true,
  sendEvent: ({ result }, name) => void events.push([name, result]),
  uploadAddress: () => '',
}) as Record<string, (request: EmulatorRequest) => void>;

export const sounds = {
  club: new PhoneApp(),
  other: new PhoneApp('Other'),
  calls,
  events,
  keep: async (path: string, text: string): Promise<void> => {
    const folder = await appFolder('Club');
    const file = await new Promise<Parameters<typeof writeFile>[0]>((ok, fail) =>
      folder.getFile(path, { create: true }, ok, fail),
    );
    await writeFile(file, new Blob([text]));
  },
  /** Asks the browser's side. What has no answer gives "silent". */
  inBrowser: (method: string, params: object): Promise<unknown> =>
    new Promise((resolve) => {
      const asks = /^(get|size|exists|remove|url)/.test(method) || !('src' in params);
      const setResult = (result?: unknown): void => resolve(result);
      browserMedia[method]!({
        method,
        plugin: 'media',
        params,
        setResult,
        setError: (error) => resolve({ error }),
      });
      if (!asks) resolve('silent');
    }),
};
Object.assign(globalThis, { sounds });
