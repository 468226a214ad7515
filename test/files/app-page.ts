import type { Waiting } from '../../src/shared/coroutine.ts';
import type { UiEvent } from '../../src/shared/wire/ui-event.ts';
import { setHost } from '../../src/server/core/host.ts';
import { openSession } from '../../src/server/core/session/session.ts';
import { state } from '../../src/server/core/process/state.ts';
import '../../src/server/device/register.ts';
import { FS } from '../../src/server/fs/fs.ts';
import { keepFilesInPage } from '../../src/server/fs/page.ts';
import { pageFiles } from '../../src/web/files/page-files.ts';
import { runCases } from './operations.ts';
import { outcome } from './outcome.ts';
import { runRequests } from './requests.ts';

/** The server side's files in a page: the page's own, or inside a launcher's frame the phone's. */
setHost({ mode: 'page', send() {}, exit() {}, install() {} });
keepFilesInPage(pageFiles());
const session = openSession('S1');
state.fs = FS.createFS({ app: session }) as never;
addEventListener('message', ({ data }) => {
  if ((data as UiEvent).source === 'shell') session.processRequest([data as UiEvent]);
});
if (window.parent !== window) session.device.setProp({ _isInsideShell: true });
const fs = state.fs as unknown as FS;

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
