import { afterEach, expect, test, vi } from 'vitest';
import { run } from '../../../shared/coroutine.ts';
import { prepare } from '../../../shared/waiting-methods.ts';
import { state } from '../process/state.ts';
import { processServices } from '../services.ts';
import { Session } from '../session/session.ts';
import { loadResourceFile } from './resources.ts';
import { Utils } from './utils.ts';

afterEach(() => {
  vi.restoreAllMocks();
  delete state.i18m;
  delete state.fs;
});

const device = { platform: 'Win32', ua: 'ie10' };

const methods: Record<string, Function> = {
  *load(_name: string, /* (how) */ _how?: object): Generator<unknown, void> {},
  plain(_app: object, _list = [1], _callback?: () => void): void {},
};
prepare(methods, () => undefined);

test.each<[what: string, result: unknown, expected: unknown]>([
  ['a range of browsers', Utils.replaceParameter('c', '$ua=ie9-11:red;blue', '$c', device), 'red'],
  ['another range', Utils.replaceParameter('c', '$ua=ie11-:red;DarkBlue', '$c $cc', device), 'dark-blue $cc'],
  ['a device property', Utils.getStatementValue('$platform=Win32: border', device), 'border'],
  ['a blank before the condition', Utils.getStatementValue(' $platform=Win32:border', device), undefined],
  ['a value with a colon', Utils.getStatementValue('url(http://a)', device), 'url(http://a)'],
  [
    'names that stand alone',
    Utils.replaceNoDollarParams('color: a:color; $color mycolor: color color ;', 'color', 'x'),
    'color: a:x; x mycolor: x x ;',
  ],
  ['markup', Utils.htmlEncode('è <a>\r\n'), '&#232; &lt;a&gt;&#xD;&#xA;'],
  ['markup with lines', Utils.htmlEncode('a\r\n\t', true), 'a<br/>&#9;'],
  ['markup that stays', Utils.htmlEncode('<b>è\0</b>', false, true, true), '<b>&#232;</b>'],
  ['references', Utils.htmlDecode('&#65;&#x42; &#; &#12 &lt; &#128690;'), 'AB &#; &#12 &lt; \u{1f6b2}'],
  ['names', Utils.htmlDecode('a & b &lt;&amp;lt;', true), 'a & b <&lt;'],
  ['other names', Utils.htmlDecode('&egrave;&gt;&', false, true), '>&'],
  ['quotes', Utils.htmlEscape(null, `"l'è"`), '&quot;l&#39;è&quot;'],
  ['zero as markup', Utils.htmlEscape(null, 0), ''],
  ['an SQL text', Utils.sqlEscape(null, "l'uno"), "'l''uno'"],
  ['numbered arguments', Utils.formatMessage('@1 * @2 @0 @3 @', ['a', '@1'], '@'), 'a * @1 @0 @3 @'],
  ['parameters of a waiting method', Utils.functArguments(methods['load']!), ['_name', '_how', '_resumer']],
  ['parameters of a plain method', Utils.functArguments(methods['plain']!), ['_app', '_list', '_callback']],
  ['parameters of a function', Utils.functArguments((a: number, b: number) => (a ? b : a)), ['a', 'b']],
  ['a copy', Utils.cloneObject({ a: [new Date(1)], b: null }), { a: [new Date(1)], b: null }],
  ['a GUID in braces', Utils.isGuid('{00000001-0002-0003-0004-00000000000A}'), true],
  ['a GUID with one brace', Utils.isGuid('{00000001-0002-0003-0004-000000000005'), false],
  ['bytes as characters', Utils.bufferToString(Uint8Array.from([0xe9, 0x41]), 'ascii'), 'éA'],
])('%s', (_, result, expected) => {
  expect(result).toEqual(expected);
});

test('ids and texts convert with the session before them or without', () => {
  const app = new Session('text');
  const guid = '00000001-0002-0003-0004-000000000005';
  expect(Utils.UID36ToUID20(app, guid)).toBe(')((((-:C((,4(((-UZ[)');
  expect(Utils.UID20ToUID36(')((((-:C((,4(((-UZ[)')).toBe(guid);
  expect(Utils.UID24ToUID36(app, Utils.UID36ToUID24(guid))).toBe(guid);
  expect(Utils.fromBase64(app, Utils.toBase64('è'))).toBe('è');
});

test('partial dates', () => {
  vi.useFakeTimers({ now: new Date(2024, 1, 29, 12), toFake: ['Date'] });
  const start = (text: string, add?: number) => Utils.parsePartialDate(text, add);
  try {
    expect(start('2019', 1)).toEqual(new Date(2020, 0, 1));
    expect([start('6/2019'), start('06-2019', -1)]).toEqual([new Date(2019, 5, 1), new Date(2019, 4, 1)]);
    expect([start('Yesterday'), start('today', 1)]).toEqual([new Date(2024, 1, 28), new Date(2024, 2, 1)]);
    expect([start('Jun'), start('Jun 2019', 1)]).toEqual([new Date(2024, 5, 1), new Date(2019, 6, 1)]);
    expect(['13/2019', '1/6/2019', 'abc', '', 'constructor'].map((text) => start(text))).toEqual(
      Array(5).fill(null),
    );
  } finally {
    vi.useRealTimers();
  }
});

test('translations are loaded once, and whoever asks meanwhile waits for them', async () => {
  const answers: ((text?: string | null, error?: unknown) => void)[] = [];
  const file = vi.fn(() => ({ encoding: null, readAll: (done: () => void) => void answers.push(done) }));
  state.fs = { file } as never;
  const entry = (id: string, translation: string) => ({ id: [id], translation: [translation] });
  vi.spyOn(processServices, 'parseXml').mockImplementation(function* () {
    yield* [];
    return { root: { stringlist: [entry('1', 'Salva @n'), entry('2', '')] } };
  });
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const load = (address: string) =>
    new Promise<void>((done) => run(loadResourceFile(address, 'it'), () => done()));
  const text = (id: string, lc: string, params?: Record<string, unknown>) =>
    Utils.t({ id, lc, t: 'Save' }, params);

  const both = Promise.all([load('a/resources/it.xml'), load('a/resources/it.xml')]);
  expect(text('1', 'it')).toBe('Save');
  answers[0]!('<root/>');
  await both;
  expect(file.mock.calls).toEqual([['a/resources/it.xml', 'resource']]);
  state.i18m!.defaultLangCode = 'it';
  expect([text('1', 'it', { n: 0 }), text('1', 'fr', { n: null }), text('2', 'it')]).toEqual([
    'Salva 0',
    'Salva ',
    'Save',
  ]);

  const missing = load('b.xml');
  answers[1]!(null, new Error('no such file'));
  await missing;
  await load('b.xml');
  expect([answers.length, log.mock.calls.length]).toEqual([2, 1]);
});
