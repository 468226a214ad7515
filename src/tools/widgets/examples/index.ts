import type { Example } from '../example.ts';
import { fields } from './fields.ts';
import { pageChanges } from './page-changes.ts';
import * as screens from './pages.ts';
import { popups } from './popups.ts';
import { simple } from './simple.ts';
import { spinners } from './spinners.ts';

/** The examples by the name under which the page shows them. */
export const examples: Record<string, Example> = {
  ...screens,
  fields,
  pageChanges,
  popups,
  simple,
  spinners,
};
