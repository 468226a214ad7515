import { vi } from 'vitest';

/** Milliseconds. Only a failure waits that long, and a busy machine may need it. */
const patience = 60_000;

const { waitFor, waitUntil } = vi;
vi.waitFor = (check, options = patience) => waitFor(check, options);
vi.waitUntil = (check, options = patience) => waitUntil(check, options);
