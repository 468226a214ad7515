import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { lastSegment } from '../../shared/files/paths.ts';
import { ask, type FileEntry } from '../../web/files/entries.ts';
import { escapedAddress } from '../../web/http/address.ts';
import { download, isOwnAddress } from '../../web/phone/download.ts';
import { phone } from '../../web/phone/host.ts';
import { isAndroid } from '../../web/phone/platform.ts';

/** Opens addresses for apps: over the launcher, in the phone's own browser, or in the app that it has for documents. */

interface OpenCommand {
  href?: string;
  target?: string;
  options?: string;
}

/** What was opened over the launcher since an app has last stopped. */
let opened: { close(): void }[] = [];

const pdf = 'application/pdf';

async function openPdf(address: string): Promise<void> {
  const isLoadable = isOwnAddress(address) || /(https?|ftps?|file):\/\//.test(address);
  if (!isLoadable) return phone.viewer.open(address, pdf);
  const url = escapedAddress(address);
  const folder = await phone.viewer.folder();
  const file = await ask<FileEntry>((ok, fail) => folder.getFile(nameOf(url), { create: true }, ok, fail));
  await download(url, file);
  return phone.viewer.open(file, pdf);
}

/** Neither blanks nor escapes: not every viewer finds such a file. */
const nameOf = (url: string): string =>
  decodeURIComponent(lastSegment(url.split('?', 1)[0]!)).replace(/[\s%/\\]/g, '');

/** Any target but the phone itself would put the page in place of the launcher, or of another app. */
function openPage(address: string, target: string, options: string): void {
  opened.push(phone.browser.open(address, target === '_system' ? '_system' : '_blank', options));
}

const commands = {
  open({ href = '', target: place, options = 'location=no,enableViewportScale=yes' }: OpenCommand) {
    const target = place || '_blank';
    const isPdf = /^[^?]*\.pdf(\?|$)/i.test(href);
    // Android's web view shows no PDFs, and that of an iPhone none that only the launcher can load.
    const needsViewer = isAndroid() || isOwnAddress(href);
    if (!isPdf || target !== '_blank' || !needsViewer) return openPage(href, target, options);
    openPdf(href).catch((error) => {
      console.warn('The phone does not open a PDF:', error);
      openPage(href, target, options);
    });
  },
} satisfies Commands<'inappbrowser'>;

bridges['Inappbrowser'] = {
  commands,
  stopApp() {
    for (const page of opened) page.close();
    opened = [];
  },
};
