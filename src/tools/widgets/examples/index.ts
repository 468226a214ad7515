import type { Example } from '../example.ts';
import * as bs from './bs/index.ts';
import { buttons } from './buttons.ts';
import { carousel } from './carousel.ts';
import { controls } from './controls.ts';
import { dragAndDrop } from './drag-and-drop.ts';
import * as dataWrappers from './data-wrappers.ts';
import * as entryWrappers from './entry-wrappers.ts';
import { fields } from './fields.ts';
import { forms } from './forms.ts';
import { lists } from './lists.ts';
import { map } from './map.ts';
import * as md from './md/index.ts';
import { pages } from './pages.ts';
import { panels, videoCall } from './panels.ts';
import { popups } from './popups.ts';
import { rows } from './rows.ts';
import * as screens from './screens.ts';
import { scroller } from './scroller.ts';
import { simple } from './simple.ts';
import * as smallWrappers from './small-wrappers.ts';
import { spinners } from './spinners.ts';

/** The examples by the name under which the page shows them. */
export const examples: Record<string, Example> = {
  pages,
  fields,
  forms,
  buttons,
  lists,
  controls,
  rows,
  popups,
  panels,
  videoCall,
  simple,
  spinners,
  map,
  ...smallWrappers,
  ...dataWrappers,
  ...entryWrappers,
  scroller,
  carousel,
  dragAndDrop,
  ...screens,
  ...bs,
  ...md,
};
