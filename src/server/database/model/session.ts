import type { Resumer } from '../../../shared/coroutine.ts';

/** What the data layer reads of the session that owns a database object. */
export interface DatabaseSession {
  readonly id: string;
  readonly locale: SessionLocale;
  readonly dttobj?: QueryTrace;
  readonly analytics?: { enabled: boolean; logException(exception: { msg: string; stack?: string }): void };
  readonly sync?: object;
  readonly fs?: { file(path: string, type?: string): any } | undefined;
  readonly testAuto?: boolean;
  readonly device?: object;
  sendCommands(commands: { id: string; cnt?: unknown }[]): void;
  getDefaultInstance(name: string): unknown;
  runsLocally(): boolean;
}

export interface ZonedMoment {
  format(pattern: string): string;
  toDate(): Date;
  isValid(): boolean;
}

export interface SessionLocale {
  timeZone?: string;
  /** A point in time in the session's zone; a list gives its clock reading there, the month counted from 0. */
  moment(value?: Date | string | number[]): ZonedMoment;
}

/** The debug trace, as far as statements are written into it. An item that was not recorded is nothing. */
export interface QueryTrace {
  addItem(owner: any, type: string, name: any, message?: any, parent?: any): unknown;
  addItemParam?(name: string, value: unknown, item: any): void;
  addException(owner: any, error: unknown, parent?: any): void;
  addWarning(owner: string, message: string): void;
}

/** The session's synchronization object, as far as stored messages need it. */
export interface MessageChannel {
  /** Handler name to: its table stands (true), it does not (false), somebody looks right now (0). */
  tableChecked?: Record<string, boolean | 0>;
  fireOnMessagesLoading(
    handler: string,
    options: { query: string; filters: object },
    done: Resumer<unknown>,
  ): unknown;
}
