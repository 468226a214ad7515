import type { Waiting } from '../../src/shared/coroutine.ts';
import { FS } from '../../src/server/fs/fs.ts';
import { keepFilesInPage } from '../../src/server/fs/page.ts';
import { pageFiles } from '../../src/web/files/page-files.ts';
import { runCases } from './operations.ts';
import { outcome } from './outcome.ts';
import { runRequests } from './requests.ts';

/** The server side's files in a page: the page's own, or inside a launcher's frame the phone's. */
const eleMap: Record<string, { CB(content: unknown): void }> = {};

addEventListener('message', ({ data }) => {
  const { source, obj, id, content } = data as Record<string, string>;
  if (source === 'shell' && id === 'CB') eleMap[obj!]?.CB(content);
});

keepFilesInPage(pageFiles());
const fs = FS.createFS({ app: { id: 's1', eleMap, device: { isInsideShell: window.parent !== window } } });

export const appFiles = {
  cases: () => runCases(fs),
  requests: () => runRequests(fs, location.origin),
  resource: (path: string) => outcome(fs.file(path, 'resource').readAll()),
  /** What only a phone does: it says where a downloaded file is, and which of its errors are which. */
  *phone(): Waiting<unknown> {
    const file = fs.file('down.txt');
    const url = fs.url(`${location.origin}/mark`);
    url.onDownloadProgress = () => false;
    const { status, error } = yield* url.download(file);
    const late = fs.file('down.txt');
    const size = yield* late.length(); // by then the address has come, which was asked for first
    const refusal = yield* fs.url('http://127.0.0.1:1/').get();
    return [status, error, file.publicUrl, late.publicUrl === file.publicUrl, size, refusal.error?.message];
  },
  onPhone: () => outcome(appFiles.phone()),
};
Object.assign(globalThis, { appFiles });
