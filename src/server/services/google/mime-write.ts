/** The text of a mail, with its headers and attachments. Pure. */

export interface Recipient {
  name: string;
  address: string;
}

export interface WrittenAttachment {
  fileName: string;
  mimeType?: string | undefined;
  /** Base64. */
  data: string;
}

export interface WrittenMail {
  from: string;
  fromName: string;
  to: Recipient[];
  cc: Recipient[];
  bcc: Recipient[];
  replyTo: string[];
  subject: string;
  body: string;
  htmlBody: string;
  attachments: WrittenAttachment[];
}

/** A line break in a header would begin a header of its own. */
const oneLine = (text: string): string => text.replace(/[\r\n]+/g, ' ');
const isAscii = (text: string): boolean => /^[ -~\t]*$/.test(text);
const quoted = (text: string): string => `"${text.replace(/["\\]/g, '\\$&')}"`;

/** Headers know only ASCII: other texts become encoded words, each short enough for a line (RFC 2047). */
function encoded(text: string): string {
  const words: string[] = [];
  let word = '';
  for (const character of text) {
    if (Buffer.byteLength(word + character) > 45) {
      words.push(word);
      word = '';
    }
    word += character;
  }
  return [...words, word].map((part) => `=?UTF-8?B?${Buffer.from(part).toString('base64')}?=`).join('\r\n ');
}

function headerText(text: string): string {
  const line = oneLine(text);
  return isAscii(line) ? line : encoded(line);
}

/** A name that was read from a mail may still stand in its quotes. */
const plainName = (name: string): string => {
  const [, inner] = /^"((?:[^"\\]|\\.)*)"$/.exec(oneLine(name).trim()) ?? [];
  return inner === undefined ? oneLine(name) : inner.replace(/\\(.)/g, '$1');
};

/** Signs that part names from addresses and recipients from each other belong to the name only within quotes. */
function nameText(name: string): string {
  const line = plainName(name);
  if (!isAscii(line)) return encoded(line);
  return /[<>,;:"\\@()[\]]/.test(line) ? quoted(line) : line;
}

/** An address holds none of the signs that end it. */
const addressText = (address: string): string => address.replace(/[\r\n<>,;]/g, '');

const recipients = (list: Recipient[]): string =>
  list.map(({ name, address }) => `${nameText(name)} <${addressText(address)}>`).join(',');

function fileNameText(name: string): string {
  const line = oneLine(name);
  return isAscii(line) ? quoted(line) : `"${encoded(line).replaceAll('\r\n ', ' ')}"`;
}

const sender = (name: string): string => (isAscii(oneLine(name)) ? quoted(plainName(name)) : nameText(name));

/** Writes a mail. The boundary stands nowhere in it. */
export function mailText(mail: WrittenMail, boundary: string, date: Date): string {
  const { attachments, body, htmlBody, cc, bcc, replyTo } = mail;
  const bodyType = `Content-Type: text/${htmlBody ? 'html' : 'plain'}; charset=UTF-8`;
  const hasFiles = attachments.length > 0;
  const lines = [
    // Readers take a kind that they don't know as "mixed"; as "alternative" they would hide the attachments.
    ...(hasFiles ? [`Content-Type: multipart/alternate; boundary="${boundary}"`] : []),
    `From: ${sender(mail.fromName)} <${addressText(mail.from)}>`,
    `To: ${recipients(mail.to)}`,
    ...(cc.length ? [`Cc: ${recipients(cc)}`] : []),
    ...(bcc.length ? [`Bcc: ${recipients(bcc)}`] : []),
    ...(hasFiles ? [] : [bodyType]),
    'MIME-Version: 1.0',
    `subject: ${headerText(mail.subject)}`,
    ...(replyTo.length ? [`Reply-To: ${replyTo.map(addressText).join(',')}`] : []),
    `date: ${date.toUTCString().replace('GMT', '+0000')}\n\n`,
    ...(hasFiles ? [`--${boundary}`, `${bodyType}\n`] : []),
    htmlBody || `${body}\n`,
  ];
  if (hasFiles) {
    lines.push('\n\n');
    for (const { fileName, mimeType, data } of attachments) {
      lines.push(
        `--${boundary}`,
        `Content-Type: ${oneLine(mimeType || 'application/octet-stream')}; name = ${fileNameText(fileName)}`,
        'Content-Transfer-Encoding: base64',
        `Content-Disposition: attachment; filename=${fileNameText(fileName)}\n`,
        `${data}\n\n`,
      );
    }
    lines.push(`--${boundary}--`);
  }
  return lines.join('\r\n').trim();
}
