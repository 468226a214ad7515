/** A mail as the service takes it: the document of its interface for sending, version 3. */
export interface MailRecord {
  personalizations: [Personalization];
  from?: Address;
  reply_to?: Address;
  subject?: string;
  content?: { type: string; value: string }[];
  attachments?: Attachment[];
  headers?: Record<string, string>;
}

/** Who gets the mail, and when. Everybody here gets the same one. */
export interface Personalization {
  to?: Address[];
  cc?: Address[];
  bcc?: Address[];
  /** Seconds since 1970. */
  send_at?: number;
}

export interface Address {
  email?: string;
  name?: string;
}

export interface Attachment {
  filename: string;
  type: string;
  disposition: 'inline' | 'attachment';
  content_id?: string;
  /** Base64. */
  content: string;
}

const shown = ({ name, email = '' }: Address): string => (name ? `${name} <${email}>` : email);

/** The mail as a text that people and mail programs can read; attachments are only named. */
export function mailText(mail: MailRecord): string {
  const { from, reply_to: replyTo, subject, content, attachments, headers } = mail;
  const [{ to, cc, bcc }] = mail.personalizations;
  const [main] = content ?? [];
  const lines: Record<string, string | undefined> = {
    From: from && shown(from),
    To: to?.map(shown).join(', '),
    Cc: cc?.map(shown).join(', '),
    Bcc: bcc?.map(shown).join(', '),
    'Reply-To': replyTo && shown(replyTo),
    Subject: subject,
    Date: new Date().toUTCString(),
    ...headers,
    'X-Attachments': attachments?.map(({ filename }) => filename).join(', '),
    'Content-Type': `${main?.type ?? 'text/plain'}; charset=utf-8`,
  };
  const head = Object.entries(lines).filter(([, value]) => value);
  return `${head.map(([name, value]) => `${name}: ${value}`).join('\n')}\n\n${main?.value ?? ''}\n`;
}
