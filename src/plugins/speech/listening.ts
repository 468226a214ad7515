/** How one listening goes on: what an app hears of it, and when it ends. */

export interface ListeningOptions {
  language?: string;
  /** Also what may still change. */
  interimResults?: boolean;
  /** Goes on after a pause. */
  continuos?: boolean;
  /** Ends after so many milliseconds without a word. */
  timeOut?: number;
}

export interface Phrase {
  transcript: string;
  confidence: number;
  isFinal: boolean;
}

export interface Listening {
  readonly options: ListeningOptions;
  readonly hasBegun: boolean;
  readonly phrases: readonly Phrase[];
}

export type Heard =
  | { type: 'start' | 'speechend' | 'end' }
  | { type: 'result'; phrases: Phrase[] }
  | { type: 'error'; error: string };

export interface Effects {
  answers?: ({ result: unknown } | { error: string })[];
  /** What the app is told as an event. */
  report?: Phrase[];
  /** Waits for the next word, anew or no longer. */
  silence?: 'wait' | 'forget';
  stop?: true;
}

export const begin = (options: ListeningOptions): Listening => ({ options, hasBegun: false, phrases: [] });

export const isContinuous = ({ continuos, timeOut }: ListeningOptions): boolean =>
  Boolean(continuos || timeOut);

/** Whoever listens without an end has no answer to wait for. */
export const isEndless = ({ continuos, timeOut }: ListeningOptions): boolean =>
  Boolean(continuos && !timeOut);

export function step(listening: Listening, event: Heard): [Listening, Effects] {
  const { options, hasBegun, phrases } = listening;
  const wait: Effects = options.timeOut ? { silence: 'wait' } : {};
  switch (event.type) {
    case 'start':
      return [{ ...listening, hasBegun: true }, wait];
    case 'result': {
      const report = event.phrases.filter(({ isFinal }) => isFinal || options.interimResults);
      return [
        { ...listening, phrases: event.phrases },
        { ...wait, report },
      ];
    }
    case 'error':
      return [listening, { answers: [{ error: event.error }] }];
    case 'speechend':
      return [listening, { stop: true }];
    case 'end': {
      const answers: Effects['answers'] = hasBegun ? [] : [{ error: 'Permission denied' }];
      const spoken = phrases.filter(({ isFinal }) => isFinal).map(({ transcript }) => transcript);
      if (!isContinuous(options) || (options.timeOut && hasBegun)) answers.push({ result: spoken });
      return [listening, { answers, silence: 'forget' }];
    }
  }
}
