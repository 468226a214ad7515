import '../client/base/index.ts';
import '../client/runtime/start.ts';
import '../client/runtime/utils.ts';
import { Client } from '../client/runtime/namespace.ts';

/** The client's runtime, for every page that shows an app. */
Object.assign(globalThis, { Client });
