import type { Example } from '../example.ts';
import { popups } from './popups.ts';
import { spinners } from './spinners.ts';

/** The examples by the name under which the page shows them. */
export const examples: Record<string, Example> = {
  popups,
  spinners,
};
