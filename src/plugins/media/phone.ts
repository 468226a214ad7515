import { bridges, type Commands, type PhoneRequest } from '../../shared/bridge/phone.ts';
import { isMissing } from '../../shared/files/contract.ts';
import { ask, type FileEntry } from '../../web/files/entries.ts';
import { escapedAddress, escapedPath } from '../../web/http/address.ts';
import { appFile, appFolder, ownPath, replaceAppFile } from '../../web/phone/app-files.ts';
import { phone, type Sound } from '../../web/phone/host.ts';
import { uploadAddress } from '../../web/phone/upload-address.ts';

/** Sounds on the phone: an app plays and records files of its own, which it names by their paths. */

interface Source {
  src: string;
}

/** By app and path. A sound is opened when it is first used, and then kept until it is released. */
const sounds = new Map<string, Promise<Sound>>();

function soundOf({ src }: Partial<Source>, request: PhoneRequest): Promise<Sound> {
  if (!src) throw new Error('No media specified');
  const { name } = request.app;
  const path = ownPath(src);
  const key = `${name}/${path}`;
  let sound = sounds.get(key);
  if (!sound) {
    const tellError = (error: unknown): void => {
      const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
      request.sendEvent('Error', { code, message });
    };
    sound = appFolder(name).then((folder) =>
      phone.media.open(
        folder,
        path,
        (status) => request.sendEvent('StatusChange', { src, status }),
        tellError,
      ),
    );
    sounds.set(key, sound);
    request.hold(path, () => {
      sounds.delete(key);
      void sound!.then(
        (opened) => opened.release(),
        () => {}, // it was never open
      );
    });
    sound.catch((error) => {
      request.release(path);
      tellError(error);
    });
  }
  return sound;
}

/** A command that has no answer. They all reach a sound in the order in which they came. */
const tell =
  <P>(act: (sound: Sound, params: P) => void) =>
  (params: Source & P, request: PhoneRequest): void =>
    void soundOf(params, request).then(
      (sound) => act(sound, params),
      () => {}, // the app has been told
    );

async function found(app: string, src: string): Promise<FileEntry | undefined> {
  try {
    return await appFile(app, src);
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

const commands = {
  play: tell((sound, { options }: { options?: object }) => sound.play(options)),
  pause: tell((sound) => sound.pause()),
  stop: tell((sound) => sound.stop()),
  seekTo: tell((sound, { milliseconds }: { milliseconds: number }) => sound.seekTo(milliseconds)),
  setVolume: tell((sound, { volume }: { volume: number }) => sound.setVolume(volume)),
  startRecord: tell((sound, { sampleRate }: { sampleRate?: number }) =>
    sound.startRecord(sampleRate || undefined),
  ),
  pauseRecord: tell((sound) => sound.pauseRecord()),
  resumeRecord: tell((sound) => sound.resumeRecord()),
  stopRecord: tell((sound) => sound.stopRecord()),
  release({ src }: Source, request) {
    if (!src) throw new Error('No media specified');
    request.release(ownPath(src));
  },
  getCurrentPosition: async (params: Source, request) => (await soundOf(params, request)).position(),
  getDuration: async (params: Source, request) => (await soundOf(params, request)).duration(),
  getRecordLevels: async (params: Source, request) => (await soundOf(params, request)).recordLevels(),

  async initStorage(_, { app }) {
    try {
      await appFolder(app.name);
      return true;
    } catch (error) {
      console.warn(`${app.name} has no folder for sounds:`, error);
      return false;
    }
  },
  exists: async ({ src }: Source, { app }) => (await found(app.name, src)) !== undefined,
  async remove({ src }: Source, { app }) {
    const file = await found(app.name, src);
    if (!file) return false;
    return ask<void>((ok, fail) => file.remove(ok, fail)).then(
      () => true,
      () => false,
    );
  },
  async size({ src }: Source, { app }) {
    const file = await found(app.name, src);
    if (!file) throw new Error('FILE_NOT_FOUND');
    return (await ask<Blob>((ok, fail) => file.file(ok, fail))).size;
  },
  /** The file need not be there yet. */
  async url({ src }: Source, { app }) {
    const home = (await appFolder(app.name)).toURL().replace(/\/?$/, '/');
    return phone.files.addressOf({ isFile: true, toURL: () => home + escapedPath(ownPath(src)) });
  },

  async upload(
    { src, options }: Source & { options?: { fileName?: string; cmd?: string; url?: string } },
    { app },
  ) {
    const { fileName = src, cmd = 'audio', url } = options ?? {};
    const address = uploadAddress(app, cmd, url);
    const form = { fileName, type: 'audio/m4a', headers: { Connection: 'close' } };
    const file = await found(app.name, src);
    if (!file) throw new Error('FILE_NOT_FOUND_ERR');
    const { bytesSent, responseCode, response } = await phone.transfer.upload(file, address, form);
    return { bytesSent, responseCode, response };
  },
  async download(
    { src, url, options }: Source & { url: string; options?: { headers?: Record<string, string> } },
    { app },
  ) {
    const file = await replaceAppFile(app.name, src, (beside) =>
      phone.transfer.download(escapedAddress(url), beside, undefined, options?.headers),
    );
    return { publicUrl: phone.files.addressOf(file) };
  },
} satisfies Commands<'media'>;
bridges['Media'] = { commands };
