import { colourRules } from './colours.ts';
import { fonts, iconRules } from './fonts.ts';
import { pages } from './pages.ts';
import { screens } from './screens.ts';
import { utilities } from './utilities.ts';

/**
 * The club's look: "$" and a name stands for a colour of the theme. Later rules win over earlier ones, and all of them
 * over those of the widgets, as far as their selectors weigh the same.
 */
const source = [
  fonts,
  utilities,
  pages,
  iconRules((name) => `[class*="${name}"]`), // over the icons of widgets
  colourRules,
  screens,
].join('\n');

/** What clients get, without what only people need. */
export const clubSheet = source.replace(/\/\*.*?\*\//gs, '').replace(/\s*\n\s*/g, ' ');
