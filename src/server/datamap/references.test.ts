import { beforeEach, expect, test } from 'vitest';
import { startProcess, turns } from '../../../test/setup/session.ts';
import { wait } from '../../shared/coroutine.ts';
import { publish } from '../core/namespace.ts';
import { Session } from '../core/session/session.ts';
import { screen } from '../core/ui/view.ts';
import type { QueryToken, SelectQuery } from '../database/model/query.ts';
import type { DataMap } from './datamap.ts';
import './register.ts';

const reference = (path: string): QueryToken => ({
  expr: '=',
  p: [
    { expr: 'Tipo', from: '' },
    { expr: path, clientRef: true },
  ],
});

const query = (path: string): SelectQuery => ({
  type: 's',
  select: [{ expr: 'Tipo', from: '' }],
  from: [{ expr: 'Evento' }],
  where: [reference(path)],
});

const p = [{ name: 'Tipo', datatype: 'vc', unbound: false }] as const;

class Events extends screen([
  { class: 'Input', name: 'fldTipo', value: 'a' },
  { class: 'DataMap', name: 'dmEventi', query: query('view.fldTipo.value'), p },
  { class: 'DataMap', name: 'dmFoto', query: query('view.dmEventi.row.Tipo'), p },
]) {
  static kind = 'gara';
}
publish('Test.DataMapEvents', Events);

let view: Events;
/** The values that loads have put into their queries. */
let loads: unknown[] = [];

beforeEach(async () => {
  startProcess();
  view = new Session(`references${Math.random()}`).show(Events);
  loads = [];
  for (const map of [view.dmEventi, view.dmFoto]) {
    map.execQuery = function* (asked) {
      const [condition] = (asked as SelectQuery).where ?? [];
      loads.push((condition as { p: [unknown, { value: unknown }] } | undefined)?.p[1].value);
      return yield* wait((answer) => answer([{ Tipo: 'x' }, { Tipo: 'y' }]));
    };
    map.getResultCount = () => 2;
    map.getResultRow = (result, i) => (result as unknown as { Tipo: string }[])[i]!;
    map.load();
    await turns(8);
  }
});

const after = async (change: () => void): Promise<unknown[]> => {
  loads = [];
  change();
  await turns(10);
  return loads;
};

test('a field that changes reloads the map whose query reads it', async () => {
  expect(loads).toEqual(['a', 'x']);
  expect(await after(() => (view.fldTipo.value = 'b'))).toEqual(['b']);
  expect(await after(() => (view.fldTipo.value = 'b'))).toEqual([]);
  expect(await after(() => (view.fldTipo.visible = false))).toEqual([]);
  const forAMoment = (): void => {
    view.fldTipo.value = 'c';
    view.dmEventi.reload();
    view.fldTipo.value = 'b';
  };
  expect(await after(forAMoment)).toEqual(['c', 'b']);
});

test('so does another current row, or a new value in it', async () => {
  expect(await after(() => (view.dmEventi.position = 1))).toEqual(['y']);
  expect(await after(() => (view.dmEventi.row!['Tipo'] = 'z'))).toEqual(['z']);
  expect(await after(() => (view.dmEventi.rows[0]!['Tipo'] = 'w'))).toEqual([]);
});

test('and a row that a new order or an insertion brings to the current place', async () => {
  expect(await after(() => (view.dmEventi.orderBy = 'Tipo desc'))).toEqual(['y']);
  expect(await after(() => view.dmEventi.add({ Tipo: 'z' }, { index: 0 }))).toEqual(['z']);
});

test('a path may lead through a class', async () => {
  view.dmFoto.query = query('App.Test.DataMapEvents.kind');
  expect(await after(() => view.dmFoto.reload())).toEqual(['gara']);
});

test('a list that is hidden loads when it is shown', async () => {
  const listBox = view.fldTipo;
  const map: DataMap = view.dmFoto;
  map.schema!.template = map.schema!.listBox = listBox;
  listBox.visible = false;
  expect(await after(() => (view.dmEventi.position = 1))).toEqual([]);
  expect(await after(() => (listBox.visible = true))).toEqual(['y']);
});

test('a search of the field that shows its own choice goes through the whole list', async () => {
  const map: DataMap = view.dmEventi;
  map.parentElement = view.fldTipo;
  map.search('');
  await turns(10);
  expect((map.query as SelectQuery).where).toBeUndefined();
  map.search();
  expect((map.query as SelectQuery).where).toHaveLength(1);
});

test('a closed map hears of nothing, and no client addresses a map', async () => {
  const { id, app } = view.dmEventi;
  const event = { obj: id, id: 'load' };
  expect(app!.checkCommand(app!.eleMap[id]!, event)).toBe(false);
  view.dmEventi.chgProp({ name: 'query', value: 'select 1' });
  expect(view.dmEventi.query).toBeTypeOf('object');
  view.dmEventi.close();
  expect(await after(() => (view.fldTipo.value = 'c'))).toEqual([]);
  expect(app!.eleMap[id]).toBeUndefined();
});
