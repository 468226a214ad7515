/*
 * Records a request, saves it as JSON, loads it again and asks it what a viewer would show.
 * Importing viewer.ts puts the view methods on the prototypes of requests and items. A request
 * from `read` is not connected yet: its items name their parents by id until `reconnectItems`
 * links them. Troubles found while linking go to the `complain` spy through the global `Velt`.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { recordedSession, useProcess } from '../../../../test/diagnostics/session.ts';
import { DTTRequest } from './dtt-request.ts';
import { DTT } from './dtt.ts';
import './viewer.ts';

useProcess();

const { ENTERMETH, EXCEPTION, EXITMETH, LOG, QUERY, QUERYRES, WATCH } = DTT.ItemTypeMap;
const complain = vi.fn();

beforeAll(() => {
  const icon = (name: string): object => ({ DefaultIcon: { icon: name } });
  const design = {
    AMethod: icon('method'),
    AConst: icon('const'),
    rh: { t: () => 'Total' },
    theApp: { doc: { log: complain } },
  };
  // The viewer looks up this global at each use, so it may be set after the import.
  Object.assign(globalThis, { Velt: design });
});
afterAll(() => void Reflect.deleteProperty(globalThis, 'Velt'));

/** A request with a method in a method, a statement and its result, as the viewer gets it. */
function read(): DTTRequest {
  const { dttobj: trace } = recordedSession();
  trace.enabled = trace.fullTrace = true;
  trace.beginRequest([{ id: 'onClick', content: { x: 1 } }]);
  const outer = trace.addItem('outer', ENTERMETH, 'save')!;
  const first = trace.addItem('s1', undefined, '', undefined, outer);
  trace.addItemParam('a', 1, first);
  trace.addItem('s2', undefined, '', undefined, outer);
  const inner = trace.addItem('inner', ENTERMETH, 'check')!;
  const query = trace.addItem('db', QUERY, 'Club query', undefined, inner)!;
  trace.addItemParam('SQL', 'select 1', query);
  // The result takes the query itself as its object; by that id `getInfo` finds it and merges its
  // rows into the query's fields.
  trace.addItemParam('Total rows', 1, trace.addItem(query, QUERYRES, undefined, undefined, inner));
  trace.addItem('inner', EXITMETH, 'check', undefined, inner);
  trace.addItem('w', WATCH, 'sum', { value: 2 }, outer);
  trace.addItem('outer', EXITMETH, 'save', undefined, outer);
  trace.addItem('', LOG, '', ['line']);
  return DTTRequest.load(trace.currRequest!.save());
}

test('a request is read back with its methods nested', () => {
  const request = read();
  request.reconnectItems();
  expect(complain).not.toHaveBeenCalled();
  // The gaps skip s1, the query's result and the exit of `inner`. The variable `a` was recorded on
  // s1 but is shown by `second`, the statement after it.
  const [info, outer, , second, inner, query, , , watch] = request.items;
  expect([request.isComplete(), request.getVisibleChildren()]).toEqual([true, [info, outer]]);
  expect([outer!.getVisibleChildren(), inner!.getVisibleChildren()]).toEqual([[inner], [query]]);
  expect([query!.isChildOf(outer!), outer!.getVisibleChildren2()]).toEqual([true, [inner]]);
  expect([query, second, watch, info, request].map((each) => each!.getInfo())).toMatchObject([
    { _n: 'Club query', _t: QUERY, _exp: false, _r: QUERYRES, SQL: 'select 1', 'Total rows': 1 },
    [{ _n: 'a', _v: 1 }],
    { _n: 'sum', _v: 2 },
    { _n: 'Info: onClick', _exp: true, x: 1 },
    {},
  ]);

  expect(request.getIcon()).toEqual({ icon: 'method' });
  const { type } = query!;
  // The query lies two methods deep, and still it turns the request's icon red: `isType` descends
  // from `outer` to `inner` to the query.
  query!.type = EXCEPTION;
  expect(request.getIcon()).toEqual({ icon: 'icon-stop', color: 'red' });
  query!.type = type;

  request.excludeMethod({ id: 'inner' });
  expect(request.items.map(({ objid }) => objid)).not.toContain('inner');
  // Second to last is now the exit of `outer`. Its parent was cleared with the others, so finding
  // it here shows that the nesting was built anew.
  expect(request.items.at(-2)!.parentItem).toBe(outer);
});

test('later items join their request, and a broken one is reported', () => {
  const [whole, rest] = [read(), read()];
  whole.reconnectItems();
  const { length } = whole.items;
  whole.reconnectItems(rest.items.slice(-1));
  expect([whole.items.length, whole.itemsSent]).toEqual([length + 1, length + 1]);
  // Without `outer`, the parent id of s1 leads nowhere, and linking stops there with a complaint.
  rest.items.splice(1, 1);
  rest.reconnectItems();
  expect(complain.mock.lastCall!.slice(0, 3)).toEqual(['ERROR', 'Bad DTT item', 'DTTRequest.reconnectItems']);
});
