import { expect, test } from 'vitest';
import type { DirectoryEntry } from '../files/entries.ts';
import { cordovaHost } from './cordova.ts';
import { lend } from './host.ts';

test.each([
  ['iOS', 'cdvfile://localhost/library-nosync/fs/Club/una%20nota.m4a'],
  ['Android', 'file:///data/fs/Club/una%20nota.m4a'],
])("an app's sound is found on %s, also before it is recorded", (platform, address) => {
  const opened: string[] = [];
  Object.assign(globalThis, {
    Media: class {
      constructor(place: string) {
        opened.push(place);
      }
    },
  });
  lend({ device: { read: () => ({ platform, uuid: '', model: '', version: '' }), name: async () => '' } });
  const folder = {
    nativeURL: 'file:///data/fs/Club/',
    toInternalURL: () => 'cdvfile://localhost/library-nosync/fs/Club',
  } as Partial<DirectoryEntry> as DirectoryEntry;
  cordovaHost.media.open(
    folder,
    'una nota.m4a',
    () => {},
    () => {},
  );
  expect(opened).toEqual([address]);
});
