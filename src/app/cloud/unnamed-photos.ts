import { mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { settled, type Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Document } from '../../server/documents/document.ts';
import { schema } from '../schema/db-corvalle.ts';
import { sql } from './sql.ts';

/**
 * Photos that perhaps nobody needs: those that came without a login, and those that a member has replaced or deleted. They are
 * removed when no row names them a day later. Nothing else among the uploads ever is: pictures of tickets lie there, too.
 */

/** Phones draw the names themselves: anybody may send a picture, but none can take another's place. */
export const photoName = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\.jpg$/;

/** Holds an empty file for each, under the photo's name, until it is clear whether the photo stays. */
const notes = 'private/photos';
const day = 24 * 3_600_000;

/** Where one of the app's files lies on the disk. */
export function* placeOf(app: Session, name: string): Waiting<string> {
  const place = yield* app.fs.file(name)._getFullPath();
  if (!place) throw new Error(`The file ${name} has no place`);
  return place;
}

/** The row ceases to name the photos in these columns. */
export function letGoPhotos(doc: Document, columns: readonly string[]): void {
  for (const column of columns.filter(isOfPhotos)) {
    const photo = String(doc.getProp(column));
    if (photoName.test(photo)) doc.afterCommit(() => notePhoto(doc.app!, photo));
  }
}

export function* notePhoto(app: Session, photo: string): Waiting<void> {
  const note = yield* placeOf(app, `${notes}/${photo}`);
  yield* settled(mkdir(path.dirname(note), { recursive: true }));
  yield* settled(writeFile(note, ''));
}

export function* removeUnnamedPhotos(app: Session): Waiting<void> {
  const [folder, uploads] = [yield* placeOf(app, notes), yield* placeOf(app, 'uploaded')];
  const due = yield* settled(olderThanDay(folder));
  if (!due.length) return;
  const rows = yield* sql<{ name: string }>(app, `${pictures} where name = any($1)`, due);
  const named = new Set(rows.map(({ name }) => name));
  for (const photo of due) {
    if (!named.has(photo)) yield* settled(rm(path.join(uploads, photo), { force: true }));
    yield* settled(rm(path.join(folder, photo), { force: true }));
  }
}

async function olderThanDay(folder: string): Promise<string[]> {
  await mkdir(folder, { recursive: true });
  const old: string[] = [];
  for (const name of await readdir(folder)) {
    const { mtimeMs } = await stat(path.join(folder, name));
    if (Date.now() - mtimeMs > day) old.push(name);
  }
  return old;
}

const isOfPhotos = (column: string): boolean => column.includes('Foto');

/** The names of all pictures that the club's rows show. */
const pictures = `select name from (${schema
  .tables!.flatMap(({ name, fields }) =>
    fields.filter((field) => isOfPhotos(field.name)).map((field) => `select ${field.name} from ${name}`),
  )
  .join(' union all ')}) as pictures (name)`;
