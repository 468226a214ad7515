import { expect, test } from 'vitest';
import { hapticOf, type Haptic } from './haptics.ts';

test.each<[Haptic, ios: Haptic, md: Haptic]>([
  [{}, { type: 'selection' }, { type: 'acoustic' }],
  [
    { type: '>m', style: 'x' },
    { type: 'impact', style: 'light' },
    { type: 'virtualkey', style: 'light' },
  ],
  [
    { type: 'gestureSelection', style: 'changed' },
    { type: 'gestureSelection', style: 'changed' },
    { type: 'acoustic', style: 'changed' },
  ],
  [
    { type: 'gestureSelection', style: 'end' },
    { type: 'gestureSelection', style: 'end' },
    { type: 'gestureSelection', style: 'end' },
  ],
])('%j', (asked, ios, md) => {
  expect([hapticOf('ios', asked), hapticOf('md', asked)]).toEqual([ios, md]);
});
