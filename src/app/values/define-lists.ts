import { App, publish } from '../../server/core/namespace.ts';
import type { AnyValueList } from '../../shared/value-list.ts';
import { resMap } from '../resources.ts';
import '../schema/db-corvalle.ts';
import * as club from './club-lists.ts';
import { frameworkLists } from './framework-lists.ts';

const {
  contacts: _,
  vltMesi,
  SwipeElimina,
  vlTipoFoto,
  vltViewApertura,
  vlTipoGmap,
  vlTipoMail,
  ...codes
} = club;

const lists: Readonly<Record<string, AnyValueList>> = {
  ...frameworkLists,
  'InformativaPrivacy.vltViewApertura': vltViewApertura,
  vltMesi,
  SwipeElimina,
  vlTipoFoto,
  'CVDB.vlTipoGmap': vlTipoGmap,
  'CVDB.vlTipoMail': vlTipoMail,
  ...Object.fromEntries(Object.entries(codes).map(([name, list]) => [`DBCorvalle.${name}`, list])),
};

let defined = false;

/**
 * Puts the lists and the names of the resource files where app code and design tools look for them. It belongs into the
 * set-up of a session: an owner without a class gets an empty record, and a class that is loaded later would not be
 * taken any more.
 */
export function defineValueLists(): void {
  if (defined) return;
  defined = true;
  for (const [name, list] of Object.entries(lists)) {
    publish(name, list);
    const levels = name.split('.');
    const member = levels.pop()!;
    const owner = levels.reduce((at, level) => at[level] as Record<string, unknown>, App);
    owner[member] = list; // the class may have the bare values under that name
  }
  App['resMap'] = resMap;
}
