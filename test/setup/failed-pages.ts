import { afterEach } from 'vitest';
import { tellPages } from './chromium.ts';

// Files that close their pages after each test have told already.
afterEach(tellPages);
