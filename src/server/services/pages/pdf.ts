/*
 * Makes a PDF from an HTML text or an address and gives it back as base64 or as one of the app's
 * files. An address is first fetched by the server, not by the browser, and its body then takes
 * the same way as a text. The browser opens only after the options and the file name have been
 * accepted.
 */
import fs from 'node:fs/promises';
import { generateUID36 } from '../../../shared/ids.ts';
import type { Session } from '../../core/session/session.ts';
import type { PdfOptions } from '../../device/cloud.ts';
import type { File } from '../../fs/file.ts';
import { NodeDriver } from '../../fs/node/node-driver.ts';
import { replaceFile } from '../../fs/node/replace-file.ts';
import { isWebAddress, patience, showText } from './access.ts';
import { withPage } from './chromium.ts';

/** Prints pages to PDF. They run no scripts. */

export async function printData(app: Session, html: string, options: PdfOptions): Promise<File | string> {
  const files: unknown = app.fs;
  if (!(files instanceof NodeDriver)) throw new Error('Printing needs the files of a server process');
  if (options.type === 'base64') return (await print(files, html, options)).toString('base64');
  const file = files.file(options.filename || `${generateUID36()}.pdf`);
  const place = files.checkPath(true, file);
  if (!place) throw new Error('File name is invalid');
  const document = await print(files, html, options);
  // The document is complete by now, so a print that fails leaves an older file of this name as it
  // was.
  await replaceFile(place, (beside) => fs.writeFile(beside, document));
  return file;
}

/** Fetches a page and prints it. Its own site serves its pictures and styles. */
export async function printURL(app: Session, url: string, options: PdfOptions): Promise<File | string> {
  if (!isWebAddress(url)) throw new Error(`Only pages with an http or https address are printed, not ${url}`);
  // The caller's request options come last and may replace the time limit.
  const { error, status, body } = await (app.fs as unknown as NodeDriver).perform(
    'httpRequest',
    { url },
    'GET',
    { timeOut: patience, ...options.requestOptions },
  );
  if (error) throw error;
  // Other successful codes, such as 204, are refused too.
  if (status !== 200) throw new Error(`the request failed with code ${status}`);
  return printData(app, String(body), { ...options, base: options.base || new URL(url).origin });
}

const print = (files: NodeDriver, html: string, options: PdfOptions): Promise<Buffer> =>
  withPage(async (page) => {
    // This waits for the page's load event, so styles and pictures that were allowed are there
    // before printing.
    await showText(page, files, html, options.base);
    return page.pdf({
      format: options.documentSize || 'A4',
      landscape: options.orientation === 'landscape',
      printBackground: true,
    });
  });
