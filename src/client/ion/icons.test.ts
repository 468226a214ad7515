import { expect, test } from 'vitest';
import { getIconClass } from './icons.ts';
import { Ion, type Platform } from './platform.ts';

test.each<[string, Platform, string]>([
  ['camera', 'md', 'ion-md-camera'],
  ['camera', 'ios', 'ion-ios-camera'],
  ['ios-camera', 'md', 'ion-ios-camera'],
  ['logo-google', 'md', 'ion-logo-google'],
  ['fa fa-star', 'md', 'fa fa-star'],
  ['', 'md', ''],
])('the icon "%s" on %s', (name, platform, expected) => {
  Ion.platform = platform;
  expect(getIconClass(name)).toBe(expected);
});
