/*
 * Tests the value lists as the running app finds them, by dotted name on App, after a single call
 * of defineValueLists at module level. All tests share that filled namespace; one of them also
 * takes vltMesi straight from its module, and the last one looks at the resource files instead of
 * the lists.
 */
import { expect, test } from 'vitest';
import { App } from '../../server/core/namespace.ts';
import { DataTypes, DriverTypes } from '../../server/database/model/datatypes.ts';
import type { AnyValueList } from '../../shared/value-list.ts';
import { resources } from '../resources.ts';
import { vltMesi } from './club-lists.ts';
import { defineValueLists } from './define-lists.ts';

// Has to run before any test body, since listNamed reads what this call puts on App. A repeated
// call would do nothing, because the function remembers that it has run.
defineValueLists();

/**
 * Walks App level by level, the way defineValueLists looks for the owner, but includes the last
 * part: 'IonCol.Sizes' reads IonCol and then Sizes, and 'vltMesi' needs just one step. The casts
 * check nothing at run time, so a misspelt name shows only when a test uses the result.
 */
const listNamed = (name: string): AnyValueList =>
  name
    .split('.')
    .reduce((at, level) => (at as Record<string, unknown>)[level], App as unknown) as AnyValueList;

// Each row holds a list, a value and the name expected for it. The pairs with 1 and '1' pin down
// that a number and its text are different values, and 'basicday' that upper and lower case count.
// The null row shows that null can be a value of its own. In the last row the value in the list is
// the record { type: 'type' }, yet it is found by its text form with an unquoted key. The line
// break after Quarzeno belongs to the expected name.
test.each([
  ['vltMesi', 1, 'Gennaio'],
  ['vltMesi', '1', undefined],
  ['IonCol.Sizes', 1, 'c1'],
  ['IonCol.Sizes', '1', undefined],
  ['DBCorvalle.vltStatoEventi', 'I', 'In Corso'],
  ['DBCorvalle.vltPresenza', 'QZ', 'Quarzeno\n'],
  ['DBCorvalle.vltTipoNotifica', 'L', 'Prenotazione'],
  ['Calendar.views', 'basicday', undefined],
  ['File.fileEncoding', null, 'binary'],
  ['Analytics.exceptions', '{type:"type"}', 'groupBy'],
])('%s decodes %j', (name, value, shown) => {
  // The optional chaining turns a missing entry into undefined, which is what the rows without a
  // match expect.
  expect(listNamed(name).decodeValue(value)?.n).toBe(shown);
});

// Guards against two ways in which a list could leak: callers changing entries that others receive
// later, and members inherited from Object.prototype passing for names of the list.
test('a list gives new entries each time, and nothing for names that it lacks', () => {
  const [first] = vltMesi.getValues();
  // Spoils the entry that was handed out; if getValues returned stored objects, the next call
  // would show 'changed' in place of 'Gennaio'.
  first!.n = 'changed';
  expect(vltMesi.getValues()[0]).toEqual({ n: 'Gennaio', v: 1 });
  // Only the twelve months may be enumerable, so that code looping over the keys does not meet
  // methods such as getValues.
  expect(Object.keys(vltMesi)).toHaveLength(12);
  // A plain object would answer with the inherited toString function here. Reading through
  // Reflect.get asks for the member by its name as text, like a lookup with a name known only at
  // run time.
  expect(Reflect.get(vltMesi, 'toString')).toBeUndefined();
  // Compares the whole array, so it covers the additional field s as well as the number of
  // entries.
  expect(listNamed('SwipeElimina').getValues()).toEqual([{ n: 'Elimina', v: 'Elimina', s: 'danger' }]);
  for (const { v, src } of listNamed('Theme.Devices').getValues()) {
    // JSON.parse throws if the text put together by viewport is malformed, which fails the test
    // too. Only devicetype is asked for, because the value of None has no other property.
    expect(JSON.parse(String(v))).toHaveProperty('devicetype');
    // An entry without src fails as well, since toMatch needs a string.
    expect(src).toMatch(/^icon-device-/);
  }
});

// These codes are written down twice, in the framework lists and in the database model. A type
// added, removed or recoded on one side alone fails here.
test('lists say the same as the constants that classes work with', () => {
  // Spreading copies the enumerable members into a plain object, so that names and values are
  // compared without the list's own methods. A code such as 'vc' for VARCHAR has to agree on both
  // sides.
  expect({ ...listNamed('Database.DataTypes') }).toEqual(DataTypes);
  expect({ ...listNamed('Database.DriverTypes') }).toEqual(DriverTypes);
});

test('every resource has a file of its own', () => {
  // A Set keeps equal values once, so two resource names that point to the same file make it
  // smaller than the number of names: three names with two distinct files give 2 against 3.
  expect(new Set(Object.values(resources)).size).toBe(Object.keys(resources).length);
});
