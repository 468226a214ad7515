import type { Example } from '../example.ts';
import { fields } from './fields.ts';
import { pages } from './pages.ts';
import { popups } from './popups.ts';
import * as screens from './screens.ts';
import { simple } from './simple.ts';
import { spinners } from './spinners.ts';

/** The examples by the name under which the page shows them. */
export const examples: Record<string, Example> = {
  pages,
  fields,
  popups,
  simple,
  spinners,
  ...screens,
};
