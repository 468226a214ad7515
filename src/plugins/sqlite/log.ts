/** The log of the phone's databases, which an app turns on and reads to find out what takes long. */

export interface LogEntry {
  cmd: 'openDatabase' | 'closeDatabase' | 'query' | 'deleteDatabase';
  id?: string;
  name?: string;
  sql?: string;
  params?: readonly unknown[];
  start: Date;
  /** How many others were under way when this began. */
  olc: number;
  /** Milliseconds. */
  dur?: number;
  error?: string;
  /** False for an opening that found the database open, and a closing that left it open for others. */
  open?: false;
  close?: false;
  count?: number;
  rows?: number | null;
  /** The error waits for the commit. */
  cached?: true;
}
type Outcome = Pick<LogEntry, 'error' | 'open' | 'close' | 'count' | 'rows' | 'cached'>;

let isOn = false;
let entries: LogEntry[] | undefined;
let underWay = 0;

export const log = {
  start: (): void => void (isOn = true),
  stop: (): void => void (isOn = false),
  clear: (): void => void (entries = undefined),
  get: (): LogEntry[] | undefined => entries,

  /** Begins an entry, and gives what completes it. */
  begin(what: Omit<LogEntry, 'start' | 'olc' | keyof Outcome>): (outcome?: Outcome) => void {
    if (!isOn) return () => {};
    if (!entries) {
      entries = [];
      underWay = 0;
    }
    const own = entries;
    const entry: LogEntry = { ...what, start: new Date(), olc: underWay++ };
    own.push(entry);
    return (outcome) => {
      if (own !== entries) return;
      Object.assign(entry, outcome, { dur: Date.now() - entry.start.getTime() });
      underWay--;
    };
  },
};
