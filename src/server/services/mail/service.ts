import { failureText } from '../../../shared/failure-text.ts';
import { log } from '../../core/process/log.ts';
import { ask, type ServiceAnswer } from '../rest.ts';
import { settings } from '../settings.ts';
import type { MailRecord } from './record.ts';

export type MailAnswer = ServiceAnswer;

/** A mail that the service has refused. Its answer lists the reasons; the message, which logs show, names nobody. */
export class MailRefused extends Error {
  readonly response: MailAnswer;

  constructor(response: MailAnswer) {
    const { errors } = (response.body ?? {}) as { errors?: { message?: string }[] };
    const reason = errors?.[0]?.message?.replace(/\S+@\S+/g, '…');
    super(`The mail service answered ${response.statusCode}${reason ? `: ${reason}` : ''}`);
    this.response = response;
  }
}

/** Whoever sends may keep a failure to himself; the log says that mails don't leave. */
export async function sendMail(mail: MailRecord, key: string): Promise<MailAnswer> {
  try {
    const answer = await ask('mail service', `${settings.mail.url}/v3/mail/send`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
      body: JSON.stringify(mail),
    });
    if (answer.statusCode >= 300) throw new MailRefused(answer);
    return answer;
  } catch (error) {
    log('WARN', `A mail was not sent: ${failureText(error)}`, 'App.Mailer');
    throw error;
  }
}
