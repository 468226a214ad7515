/** What the speech plugin tells, as the chat page takes it. Pure. */

interface Transcript {
  transcript: string;
  isFinal?: boolean;
}

export interface Heard {
  text: string;
  isFinal: boolean;
}

/** Reads a list of texts, or of records of them. Only a record can say that the user has ended. */
export function heard(content: unknown): Heard {
  const entries = (Array.isArray(content) ? content : []) as (string | Transcript)[];
  const texts = entries.map((entry) => (typeof entry === 'string' ? entry : (entry?.transcript ?? '')));
  const last = entries.findLast((entry) => typeof entry === 'object') as Transcript | undefined;
  return { text: texts.join(' '), isFinal: last?.isFinal === true };
}

export const firstText = (content: unknown): string | undefined => {
  const [first] = (Array.isArray(content) ? content : [content]) as (string | Transcript | undefined)[];
  return typeof first === 'object' ? first?.transcript : first;
};
