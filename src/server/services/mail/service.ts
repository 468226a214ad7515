import { ask, type ServiceAnswer } from '../rest.ts';
import { settings } from '../settings.ts';
import type { MailRecord } from './record.ts';

export type MailAnswer = ServiceAnswer;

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
  const answer = await ask('mail service', `${settings.mail.url}/v3/mail/send`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(mail),
  });
  if (answer.statusCode >= 300) throw new MailRefused(answer);
  return answer;
}
