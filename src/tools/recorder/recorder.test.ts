/*
 * Checks the recorder's pure helpers, which need neither a page nor a running app: the app's
 * address, the URL parameters, the clock's sum, the count of faults and the popup's place.
 */
import { expect, test } from 'vitest';
import { appAddress, getURLParam } from '../host/address.ts';
import { addSeconds } from './clock.ts';
import { errorsOf } from './messages.ts';
import { placeBeside } from './tags/placement.ts';

const page = new URL('https://club.example/club/client/testautoPreview.html?testmode=r');

// A path is taken only with two folders and a last part that begins with `run`. Anything else
// falls back to the folder of the page itself, here `/club/`, and `testmode` is carried over
// either way.
test.each([
  ['/a/b/run', '/a/b/run?testmode=r'],
  ['/a/b/running?x=1', '/a/b/running?x=1&testmode=r'],
  ['', '/club/?testmode=r'],
  ['/a/b/c/run', '/club/?testmode=r'],
  ['/a/b/xrun', '/club/?testmode=r'],
  ['javascript:alert(1)//x/run', '/club/?testmode=r'],
  ['//evil.example/x/run', '/club/?testmode=r'],
  ['/\\evil.example/x/run', '/club/?testmode=r'],
])('the app %s opens at %s', (asked, address) => {
  expect(appAddress(asked, page)).toBe(address);
});

test('an app keeps its name, whatever that ends with', () => {
  const preview = new URL('https://club.example/myclient/client/preview/preview.html');
  expect(appAddress('', preview)).toBe('/myclient/');
});

// The name matches in either case, and a value with a broken `%` escape comes back undecoded.
test.each([
  ['device', '?appUrl=/a/b/run&Device=tablet', 'tablet'],
  ['device', '?device=a&devices=b', ''],
  ['device', '?device', ''],
  ['appUrl', '?appUrl=%2Fa%20b%', '%2Fa%20b%'],
])('the parameter %s of %s', (name, query, value) => {
  expect(getURLParam(name, query)).toBe(value);
});

// 30 + 75 = 105 seconds carry into 01:45; minutes may grow past two digits.
test.each([
  ['00:59', 1, '01:00'],
  ['00:30', 75, '01:45'],
  ['99:59', 1, '100:00'],
])('%s and %i seconds', (time, seconds, sum) => {
  expect(addSeconds(time, seconds)).toBe(sum);
});

test('all faults of a replay are counted', () => {
  expect(errorsOf({ id: 'endTest', exceptions: [{ occurr: 2 }], tagErrors: [{ occurr: 1 }] })).toBe(3);
});

// The popup is 250 by 200: 400 - 270 = 130 puts it left, 10 + 100 + 20 = 130 right, 700 - 270 =
// 430 above.
test.each([
  ['left of it', { left: 400, top: 100, width: 100, height: 20 }, { left: 130, top: 100 }],
  ['right of it', { left: 10, top: 100, width: 100, height: 20 }, { left: 130, top: 100 }],
  ['above it', { left: 200, top: 700, width: 600, height: 50 }, { left: 200, top: 430 }],
  ['over it', { left: 200, top: 10, width: 600, height: 700 }, { left: 350, top: 185 }],
])('the popup stands %s', (_, element, place) => {
  const body = { left: 0, top: 0, width: 1000, height: 800 };
  expect(placeBeside(body, element, { width: 250, height: 200 })).toEqual(place);
});
