import { publish } from '../namespace.ts';
import type { Session } from '../session/session.ts';

/** An entry of the page head: its tag or "title" as `headType`, and one value an attribute. */
export type HeaderRecord = Record<string, unknown>;

/** The page head of a session's clients. Each change goes to the clients as a command. */
export class HeaderList {
  readonly id = 'header-list-ui';
  readonly app: Session;
  /** The page carries the first two by itself. */
  readonly headers: HeaderRecord[] = [
    { headType: 'meta', charset: 'UTF-8' },
    {
      headType: 'meta',
      name: 'viewport',
      content: 'width=device-width, initial-scale=1.0, minimum-scale=1, maximum-scale=1, user-scalable=no',
    },
  ];

  constructor(app: Session) {
    this.app = app;
    app.eleMap[this.id] = this;
  }

  add(record: HeaderRecord): void {
    this.headers.push(record);
    this.app.sendCommands([{ obj: this.id, id: 'add', cnt: record }]);
  }

  /** Removes that very record, or else the first that equals it. */
  remove(record: HeaderRecord): void {
    const itself = this.headers.indexOf(record);
    const place = itself < 0 ? this.headers.findIndex((header) => equal(header, record)) : itself;
    if (place >= 0) this.headers.splice(place, 1);
    this.app.sendCommands([{ obj: this.id, id: 'remove', cnt: record }]);
  }

  getList(): HeaderRecord[] {
    return this.headers;
  }
}
publish('HeaderList', HeaderList);

function equal(a: HeaderRecord, b: HeaderRecord): boolean {
  const names = Object.keys(b);
  return Object.keys(a).length === names.length && names.every((name) => a[name] === b[name]);
}
