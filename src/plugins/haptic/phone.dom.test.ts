import { expect, test } from 'vitest';
import { PhoneApp } from '../../../test/setup/phone-app.ts';
import { lend } from '../../web/phone/host.ts';
import './phone.ts';

test.each([
  ['selection', 'any', ['selection'], []],
  ['impact', 'light', ['impact', { style: 'light' }], []],
  ['notification', 'error', ['notification', { type: 'error' }], []],
  ['gestureSelection', 'end', ['gestureSelectionEnd'], []],
  ['gestureSelection', 'other', [], []],
  ['boom', 'medium', [], []],
  ['boom', 'weak', ['weakBoom'], []],
  ['acoustic', undefined, [], ['click']],
  ['virtualkey', 'light', [], ['VIRTUAL_KEY']],
])('feedback of the type %s and style %s', (type, style, onIPhone, onAndroid) => {
  const felt: { iPhone: unknown[]; android: unknown[] } = { iPhone: [], android: [] };
  lend({
    haptics: {
      iPhone: (...effect) => void felt.iPhone.push(...effect),
      android: (kind) => void felt.android.push(kind),
    },
  });
  const app = new PhoneApp();
  app.tell('haptic', 'feedback', { type, style });
  expect(felt).toEqual({ iPhone: onIPhone, android: onAndroid });
  lend({ haptics: {} });
  app.tell('haptic', 'feedback', { type, style });
  expect(app.sent).toEqual([]);
});
