import { expect, test } from 'vitest';
import { uploadAddress } from './screenshot.ts';

test("pictures go to the app's own server, or to the one that an offline app names", () => {
  const own = ({ msgType }: Record<string, string>): string => `/club/?msgType=${msgType}`;
  expect(uploadAddress(false, 'https://tickets.example/', own)).toBe('/club/?msgType=feedback-screenshot');
  expect(uploadAddress(true, 'https://tickets.example/', own)).toBe(
    'https://tickets.example/?mode=rest&msgType=feedback-screenshot',
  );
  expect(() => uploadAddress(true, '', own)).toThrow('Server url missing');
});
