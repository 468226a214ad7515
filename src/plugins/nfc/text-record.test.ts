import { expect, test } from 'vitest';
import { textOf, textRecord } from './text-record.ts';

const payload = (...bytes: number[]) => ({ tnf: 1, type: [], id: [], payload: bytes });

test('texts on tags', () => {
  expect(textRecord('è 1')).toEqual({
    ...{ tnf: 1, type: [0x54], id: [] },
    payload: [2, 0x65, 0x6e, 0xc3, 0xa8, 0x20, 0x31],
  });
  expect(textOf(textRecord('è 1', 'it-IT'))).toBe('è 1');
  expect(textOf(payload(0x82, 0x69, 0x74, 0x00, 0xe8))).toBe('è');
  expect(textOf(payload(-126, 0x69, 0x74, -1, -2, -24, 0))).toBe('è'); // an Android phone's bytes have signs
  expect(textOf(payload())).toBe('');
});
