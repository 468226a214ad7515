import { clientWords } from '../app/client-words.ts';
import '../client/base/index.ts';
import '../client/runtime/start.ts';
import '../client/runtime/utils.ts';
import { ShellEmulator } from '../client/emulator/shell-emulator.ts';
import { emulator } from '../client/runtime/device/device.ts';
import { Client } from '../client/runtime/namespace.ts';
import { words } from '../client/runtime/words.ts';

/** The client's runtime, for every page that shows an app. */
emulator.start = (device) => new ShellEmulator(device);
// An app says all of it in its language, or leaves it in English.
Object.assign(words, clientWords satisfies typeof words | Record<string, never>);
Object.assign(globalThis, { Client });
