import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';

/** Pages as PDFs, which the phone keeps or offers to its other apps as the options say. */
const commands = {
  fromData: ({ html, options }) => phone.pdf.fromData(html, options ?? {}),
  fromURL: ({ url, options }) => phone.pdf.fromURL(url, options ?? {}),
} satisfies Commands<'pdf'>;
bridges['Pdf'] = { commands };
