/** What the test runner and the app tell the recorder, by its id. */

/** What the recorder's page tells whoever has opened it, each time when it has loaded. */
export const recorderLoaded = 'recorder-loaded';

/** How often one fault has come. */
interface Counted {
  occurr: number;
}

/** What a replay has found at one checked element. */
export interface TagResult {
  elId: string;
  elName?: string;
  elNotFound?: boolean;
  error?: boolean;
  /** Those that are not as they were. */
  props?: { propName: string; oldValue: unknown; newValue: unknown }[];
}

export interface EndOfTest {
  id: 'endTest';
  exceptions?: Counted[];
  consoleTestErrors?: Counted[];
  tagErrors?: Counted[];
  noResponseErrors?: Counted[];
}

/** An element's properties; of an open popup, its content. */
export interface TestProperties {
  elId: string;
  props?: Record<string, unknown>;
}

export type TestAutoMessage =
  | EndOfTest
  | { id: 'taggingDataResults'; taggingData: TagResult[] }
  | { id: 'updateTimer'; millisecToAdd: number }
  | { id: 'readyToStart' }
  | { id: 'getTestProperties'; data: TestProperties }
  | { id: 'updateReqNumber'; reqIndex: number; reqTotal: number };

export const errorsOf = ({ exceptions, consoleTestErrors, tagErrors, noResponseErrors }: EndOfTest): number =>
  [exceptions, consoleTestErrors, tagErrors, noResponseErrors]
    .flatMap((list) => list ?? [])
    .reduce((sum, { occurr }) => sum + occurr, 0);
