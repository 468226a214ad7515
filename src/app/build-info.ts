import type { BuildInfo } from '../server/core/process/state.ts';

/** What the app says of itself to those who collect its traces and statistics. Each release has its own. */
export const buildInfo: BuildInfo = {
  buildVersion: 'c1b6a0de-3f52-4b7e-9d0c-5a8e2f1c7b43@prod',
  buildName: 'Prod1.3.3',
  date: '2026-01-07T09:00:00.000Z',
  id: 'Q1ZSLU1vdW50YWluLUJpa2U=',
};
