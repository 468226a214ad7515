import { writeFile } from '../../src/web/files/entries.ts';
import { openRoot } from '../../src/web/files/sandbox.ts';
import { lend } from '../../src/web/phone/host.ts';

/** A phone for tests in a page: its files lie in the page's own file system, and what it sends goes out from the page. */
lend({
  device: {
    read: () => ({ uuid: '', model: '', platform: 'Android', version: '14' }),
    name: async () => '',
  },
  files: {
    root: (kind) => openRoot(kind === 'cache' ? 'temp' : 'permanent'),
    addressOf: (entry) => entry.toURL(),
  },
  http: {
    async get(url) {
      const response = await fetch(url);
      return { status: response.status, data: await response.text() };
    },
  },
  transfer: {
    async download(url, to) {
      const response = await fetch(url);
      await writeFile(to, await response.blob());
      if (!response.ok) throw new Error('INVALID_URL_ERR');
    },
    async upload(file, url, { field = 'file', fileName, type }) {
      const body = new FormData();
      const content = await new Promise<Blob>((ok, fail) => file.file(ok, fail));
      body.append(field, content.slice(0, content.size, type), fileName);
      const response = await fetch(url, { method: 'POST', body });
      return { bytesSent: content.size, responseCode: response.status, response: await response.text() };
    },
  },
});
