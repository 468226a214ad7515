import { beforeEach, expect, test } from 'vitest';
import { PhoneApp } from '../../../test/setup/phone-app.ts';
import { lend } from '../../web/phone/host.ts';
import type { Contact } from '../../web/phone/services.ts';
import './phone.ts';

let book: Contact[];
let asked: unknown[][];
let error: unknown;

const number = (id: unknown, value: string): object => ({ id, type: 'home', value, pref: false });

beforeEach(() => {
  asked = [];
  error = undefined;
  book = [
    { id: '12', name: { givenName: 'Eva' }, emails: null, rawId: 5 },
    { id: '1', name: { givenName: 'Anna', familyName: 'Rossi' }, phoneNumbers: [number('a', '1')] },
  ];
  const act = async (name: string, ...values: unknown[]): Promise<void> => {
    asked.push([name, ...values]);
    if (error) throw error;
  };
  lend({
    contacts: {
      fields: () => ({ id: '_id', name: '_name' }),
      create: () => ({ id: null, note: null }),
      save: (contact) => act('save', contact),
      remove: ({ id }) => act('remove', id),
      pick: async () => undefined,
      async find(fields, options) {
        await act('find', fields, options);
        return book.filter(({ id }) => String(id).includes(options.filter));
      },
    },
  });
});

const ask = async (command: string, params?: object): Promise<unknown> => {
  const { result, error: text } = await new PhoneApp().ask('contacts', command, params);
  return text ? `error: ${text as string}` : result;
};
const changes = (): unknown[] => asked.filter(([name]) => name !== 'find');

test('an app looks for contacts and gets the fields that it has named', async () => {
  expect(await ask('find', { fieldsToReturn: ['name', 'shoes'] })).toEqual([
    { name: { givenName: 'Eva' } },
    { name: { givenName: 'Anna', familyName: 'Rossi' } },
  ]);
  await ask('find', { filter: 'x', fieldsToMatch: [], fieldsToReturn: [] });
  expect(asked).toEqual([
    ['find', ['*'], { filter: '', multiple: true, desiredFields: ['_name'] }],
    ['find', [], { filter: 'x', multiple: true, desiredFields: [] }],
  ]);
  expect(Object.keys(((await ask('find')) as object[])[0]!)).toHaveLength(10);
  expect(await ask('pick')).toEqual({});
});

test('only the contact that is named is read, changed or deleted', async () => {
  expect(await ask('read', { id: 1 })).toEqual(book[1]);
  for (const id of [undefined, null, '', '2', 'nobody']) {
    expect([await ask('read', { id }), await ask('update', { id }), await ask('delete', { id })]).toEqual([
      ...[undefined, 'not found', 'not found'],
    ]);
  }
  expect(changes()).toEqual([]);
  expect(await ask('delete', { id: '1' })).toBe('success');
  expect(changes()).toEqual([['remove', '1']]);
});

test('a change adds and replaces, and never removes', async () => {
  const info = {
    name: { givenName: 'Ada' },
    nickname: null,
    phoneNumbers: [
      { id: 'a', value: '2' },
      { id: 'b', value: '3' },
      { type: 'work', value: '4' },
      { id: null },
    ],
    addresses: [{ locality: 'Asti' }],
  };
  expect(await ask('update', { id: '1', info })).toBe('success');
  expect(changes()).toEqual([
    [
      'save',
      {
        id: '1',
        name: { givenName: 'Ada' },
        displayName: null,
        nickname: null,
        phoneNumbers: [number('a', '2'), { ...number(null, '4'), type: 'work' }],
        addresses: [
          {
            ...{ id: null, pref: false, type: null, locality: 'Asti' },
            ...{ streetAddress: null, region: null, postalCode: null, country: null },
          },
        ],
      },
    ],
  ]);
});

test('a new contact has a name', async () => {
  expect(await ask('create', { info: { nickname: 'A' } })).toBe('error: unknown error');
  expect(await ask('create')).toBe('error: unknown error');
  expect(changes()).toEqual([]);
  const info = { name: { givenName: 'Ada', title: 'x' }, emails: [{ type: 'home', value: 'a@b' }] };
  expect(await ask('create', { info })).toBe('success');
  const name = { givenName: 'Ada', middleName: null, familyName: null };
  const lists = { phoneNumbers: [], photos: [], urls: [], addresses: [], organizations: [] };
  expect(changes()).toEqual([
    [
      'save',
      expect.objectContaining({ id: null, note: null, name, ...lists, emails: [number(null, 'a@b')] }),
    ],
  ]);
});

test.each([
  [{ code: 20 }, 'permission denied'],
  [20, 'permission denied'],
  [{ code: 6 }, 'error'],
  [new Error('Broken'), 'unknown error'],
])('the plugin fails with %j', async (failure, text) => {
  error = failure;
  expect(await ask('find')).toBe(`error: ${text}`);
});
