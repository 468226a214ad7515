import type { AppFile, AppFiles } from '../../shared/bridge/emulation.ts';
import type { Resumer } from '../../shared/coroutine.ts';

/** Keeps a picture among the app's own files. Until the page is left, its address shows it. */
export async function storePicture(files: AppFiles, image: Blob, address: string): Promise<AppFile> {
  const bytes = await image.arrayBuffer();
  const time = new Date().toISOString().slice(0, 19).replaceAll(':', '_');
  await ended((done) => files.directory('uploaded').create(done));
  const file = files.file(`uploaded/${time}.jpg`, 'permanent', address);
  await ended((done) => file.create(null, done));
  await ended((done) => file.write(bytes, null, null, null, done));
  await ended((done) => file.close(done));
  return file;
}

const ended = (start: (done: Resumer<void>) => void): Promise<void> =>
  new Promise((resolve, reject) => start((_, error) => (error ? reject(error as Error) : resolve())));
