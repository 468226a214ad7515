import type { Waiting } from '../../shared/coroutine.ts';
import { hook } from '../datamap/rows.ts';

/** Runs a hook of an endpoint or a service, and waits for its end if it waits; it may be written with a callback, too. */
export const raise = hook as unknown as (self: object, name: string, ...args: unknown[]) => Waiting<unknown>;
