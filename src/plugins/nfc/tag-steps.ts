/** What an app wants done with the next tag, beside hearing of it. */
export interface TagOptions {
  /** For the type "mime" alone. */
  mimeType?: string;
  erase?: boolean;
  /** Any value but none: 0 and an empty text are written, too. */
  write?: unknown;
  /** This can't be undone. */
  makeReadOnly?: boolean;
}

export type TagStep = { do: 'erase' } | { do: 'write'; text: string; keep: boolean } | { do: 'lock' };

/** In the order in which one tag goes through them. Whoever erases and writes replaces what the tag holds. */
export function stepsOf({ erase, write, makeReadOnly }: TagOptions = {}): TagStep[] {
  const steps: TagStep[] = [];
  if (write !== undefined && write !== null) steps.push({ do: 'write', text: String(write), keep: !erase });
  else if (erase) steps.push({ do: 'erase' });
  if (makeReadOnly) steps.push({ do: 'lock' });
  return steps;
}
