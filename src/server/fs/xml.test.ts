import { expect, test } from 'vitest';
import { outcome } from '../../../test/files/outcome.ts';
import { Xml } from './xml.ts';

const read = (text: string): Promise<unknown> => outcome(Xml.parse(undefined, text, {}));

test('elements are lists under their names, texts are texts, attributes stand under "$"', async () => {
  const text = `<?xml version="1.0"?>
    <root>
      <stringlist><id>1</id><translation> Più &amp; sù &#232; </translation></stringlist>
      <stringlist><id lang="it">2</id><translation/></stringlist>
      <one>007</one>
    </root>`;
  expect(await read(text)).toEqual({
    root: {
      stringlist: [
        { id: ['1'], translation: [' Più & sù è '] },
        { id: [{ $: { lang: 'it' }, _: '2' }], translation: [''] },
      ],
      one: ['007'],
    },
  });
});

test.each([
  '\uFEFF<?xml version="1.0"?><a>x</a>',
  '<?xml version="1.0"?>\r\n<?xml-stylesheet href="s"?>\r\n<!DOCTYPE a>\r\n<!-- c -->\r\n<a>x</a>\r\n',
])('what stands before the root of %j is left out', async (text) => {
  expect(await read(text)).toEqual({ a: 'x' });
});

test.each(['', 'text', 'text<a/>', '<a><b></a>', '<a/><b/>', '<a/><a/>'])('%j is an error', async (text) => {
  expect(await read(text)).toBeInstanceOf(Error);
});

test('a record is written so that it reads back the same', async () => {
  const record = {
    do: { $: { A: '1 "<&>\'\n\t2', B: '' }, item: ['a\r\nb', { $: { id: 'x' }, _: 'c' }], none: [''] },
  };
  const text = Xml.stringify(undefined, record, { headless: true });
  expect(await read(text)).toEqual(record);
  expect(Xml.stringify(undefined, { do: { $: { A: 1, B: true } } }, { headless: true })).toBe(
    '<do A="1" B="true"/>',
  );
  expect(Xml.stringify(undefined, { a: 'x' })).toMatch(/^<\?xml .*\?>\s*<a>x<\/a>$/);
});

test('what XML cannot hold neither breaks the text nor adds to it', () => {
  expect(Xml.stringify(undefined, { a: 'x\0\x1By' }, { headless: true })).toBe('<a>xy</a>');
  expect(() => Xml.stringify(undefined, { 'a><b': '' })).toThrow('XML name');
  expect(() => Xml.stringify(undefined, { a: '', b: '' })).toThrow('one key');
});
