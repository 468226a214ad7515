import { failureText } from '../failure-text.ts';
import { settings } from '../settings.ts';
import type { MailRecord } from './record.ts';

/** How long the service may take: a save of the app may wait for its mail. */
const patience = 30_000;

export interface MailAnswer {
  statusCode: number;
  headers: Record<string, string>;
  /** The service's JSON, or its text when it is none. */
  body: unknown;
}

/** A mail that the service has refused. Its answer lists the reasons. */
export class MailRefused extends Error {
  readonly response: MailAnswer;

  constructor(response: MailAnswer) {
    const { errors } = (response.body ?? {}) as { errors?: { message?: string }[] };
    const reason = errors?.[0]?.message;
    super(`The mail service answered ${response.statusCode}${reason ? `: ${reason}` : ''}`);
    this.response = response;
  }
}

export async function sendMail(mail: MailRecord, key: string): Promise<MailAnswer> {
  let response: Response;
  let text: string;
  try {
    response = await fetch(`${settings.mail.url}/v3/mail/send`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
      body: JSON.stringify(mail),
      signal: AbortSignal.timeout(patience),
    });
    text = await response.text();
  } catch (error) {
    throw new Error(`The mail service can't be reached: ${failureText(error)}`, { cause: error });
  }
  const answer = {
    statusCode: response.status,
    headers: Object.fromEntries(response.headers),
    body: read(text),
  };
  if (!response.ok) throw new MailRefused(answer);
  return answer;
}

function read(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
