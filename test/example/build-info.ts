import type { BuildInfo } from '../../src/server/core/process/state.ts';

/** What the app says of itself. Each release has its own. */
export const buildInfo: BuildInfo = {
  buildVersion: '1@prod',
  buildName: 'Prod1.0.0',
  date: '2026-12-28T09:00:00.000Z',
  id: 'books',
};
