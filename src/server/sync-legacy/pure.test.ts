import { expect, test } from 'vitest';
import type { DataType } from '../core/locale/datatypes.ts';
import { isOfClass, partsOf } from './dna.ts';
import { tableOf } from './reply.ts';
import { changeElement, exchangeRequest, queryRequest } from './request.ts';
import { stringToValue, valueToString } from './values.ts';

const noon = new Date(2016, 2, 9, 17, 5);

test.each<[unknown, string, DataType | undefined, unknown?]>([
  [null, '~~NULL~~', 'b'],
  ['', '', 'vc', null],
  ['ciao & <b>', 'ciao & <b>', 'vc'],
  [true, '-1', 'b'],
  [false, '0', 'b'],
  [15.5, '15.5', 'd'],
  [7, '7', 'i'],
  [noon, '2016-03-09 17:05:00', 'dt'],
  [noon, '2016-03-09 17:05:00', 'ti'],
  [{ a: [1] }, '{"a":[1]}', 'j', '{"a":[1]}'],
  [new Uint8Array([65]), 'data:application/octet-stream;base64,QQ==', undefined, expect.anything()],
])('%o travels as %s', (value, text, datatype, back = value) => {
  expect(valueToString(value)).toBe(text);
  expect(stringToValue(text, datatype)).toEqual(back);
});

test.each<[unknown, DataType, unknown]>([
  ['09-03-2016 17:05:00', 'dt', null],
  ['2016-03-09', 'da', null],
  ['no number', 'i', null],
  ['3.7', 'i', 3],
  [3, 'vc', '3'],
  ['true', 'b', false],
  [-1, 'b', true],
])('%o is read as %s: %o', (text, datatype, value) => {
  expect(stringToValue(text, datatype)).toEqual(value);
});

test.each<[string, string[] | undefined]>([
  ['{"A$B","1"}', ['"A$B","1"']],
  ['{"A$B","x}{y"}{"A$C",2,"say ""}{"""}', ['"A$B","x}{y"', '"A$C",2,"say ""}{"""']],
  ['', undefined],
  ['{"A$B","1"', undefined],
  ['"A$B","1"}', undefined],
  [`{${'""'.repeat(50_000)}`, undefined],
])('the parts of a complete identity', (dna, parts) => {
  expect(partsOf(dna)).toEqual(parts);
});

test('a class is meant by the last part alone, in either form of its name', () => {
  const bike = '{"CVDB$Utente","1"}{"CVDB$Mtb","CVDB$Utente"}';
  expect(isOfClass(bike, ['CVDB.Mtb'])).toBe(true);
  expect(isOfClass(bike, ['CVDB$Mtb'])).toBe(true);
  expect(isOfClass(bike, ['CVDB.Utente'])).toBe(false);
});

test('requests', () => {
  const login = { username: 'a"b', password: 'è' };
  const dna = '{"A$B","1"}';
  const changes = [
    { id: 2, dna, status: 'U', content: '<do Name="x"/>' },
    { id: 3, dna, status: 'D', content: '' },
  ].map(changeElement);
  const first = { from: '0', dom: '', lastdoc: '', ts: null };
  const request = { login, preCount: false, maxDocuments: 0, changes: '', classes: [] };
  expect(exchangeRequest({ ...request, bookmark: first })).toBe(
    '<ss username="a&quot;b" password="&#232;" dom="" lastdoc="" ts="" from="0" max="0"></ss>',
  );
  const later = { from: '12', dom: 'IT', lastdoc: 'x', ts: noon };
  const more = { preCount: true, maxDocuments: 50, changes: changes.join(''), classes: ['A.B'] };
  expect(exchangeRequest({ ...request, ...more, bookmark: later })).toBe(
    '<ss username="a&quot;b" password="&#232;" dom="IT" lastdoc="x" ts="2016-03-09 17:05:00" from="12" precount="1" ' +
      'max="50"><do ss_id="2" ss_dna="{&quot;A$B&quot;,&quot;1&quot;}" ss_stt="U" Name="x"/>' +
      '<do ss_id="3" ss_dna="{&quot;A$B&quot;,&quot;1&quot;}" ss_stt="D"/><rs cls="A.B" /></ss>',
  );
  expect(queryRequest(login, 'totals', [null, true, '<'])).toBe(
    '<qry username="a&quot;b" password="&#232;" cmd="totals"><par val="~~NULL~~"/><par val="-1"/><par val="&lt;"/></qry>',
  );
});

test('the answer to a query as a table', () => {
  const Column = [
    { Name: 'Day', Type: 8 },
    { Name: 'Sum', Type: 3 },
    { Name: 'Any', Type: 99 },
  ];
  expect(tableOf({ MD: { Column }, Rows: { Row: { c1: '01-02-2016 10:00:00', c2: '1.5', c3: 7 } } })).toEqual(
    {
      columns: [
        { name: 'Day', datatype: 'dt' },
        { name: 'Sum', datatype: 'd' },
        { name: 'Any', datatype: undefined },
      ],
      rows: [{ Day: new Date(2016, 1, 1, 10), Sum: 1.5, Any: 7 }],
    },
  );
  expect(tableOf({ MD: { Column: Column[1] } })).toMatchObject({ columns: [{ name: 'Sum' }], rows: [] });
});
