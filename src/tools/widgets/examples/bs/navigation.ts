/*
 * Declares two example screens as plain nested objects, one with navigation bars and one with
 * menus and a carousel. Small helpers build the repeated parts, and `screenOf` wraps each finished
 * tree. The `menu` constant is placed in both screens, so an edit to it shows under the "More"
 * links and in both drop-downs. In the second screen the `answers` entry ties a button to the
 * carousel by their ids.
 */
import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

/**
 * Look is spread last, so it can add a type or events and could also replace the text.
 */
const item = (innerText: string, look: object = {}): Part => ({ c: 'BSDDMenuItem', innerText, ...look });
/**
 * It carries no id because the same object appears several times, twice within the first screen.
 * The right-aligned drop-down spreads it into a new object, which leaves this one unchanged.
 */
const menu: Part = {
  c: 'BSDDMenu',
  children: [
    item('This week', { type: 'header' }),
    item('Sunday ride', { events: ['onClick'] }),
    item('Night ride'),
    { c: 'BSDDMenuItem', type: 'divider' },
    item('Cancelled', { disabled: true }),
  ],
};
/**
 * The second text becomes the active link: for Rides, Members and News that is Members, at index
 * 1. A single text would give no active link.
 */
const links = (...texts: string[]): Part[] =>
  texts.map((innerText, at) => ({ c: 'BSNavLink', innerText, active: at === 1 }));
/**
 * The extra parts follow the three links, so they never shift which one is active. The style comes
 * after look, so a style passed in look would be lost.
 */
const nav = (type: string, look: object = {}, ...more: Part[]): Part => ({
  c: 'BSNav',
  type,
  ...look,
  style: { marginBottom: '12px' },
  children: [...links('Rides', 'Members', 'News'), ...more],
});
const withMenu: Part = { c: 'BSNavLink', innerText: 'More', children: [menu] };

export const bsNavigation: Example = {
  family: 'bs',
  elements: [
    screenOf({
      c: 'BSContainer',
      children: [
        {
          c: 'BSNavBar',
          inverted: true,
          children: [
            {
              c: 'BSNavSection',
              type: 'header',
              children: [{ c: 'BSText', innerText: 'Club', className: 'navbar-brand' }],
            },
            {
              c: 'BSNavSection',
              id: 'section',
              children: [
                nav('nav', {}, withMenu),
                { c: 'BSForm', children: [{ c: 'BSInput', placeholder: 'Search' }] },
                { c: 'BSButton', innerText: 'Log out', className: 'navbar-right' },
              ],
            },
          ],
        },
        nav('bc'),
        nav('tab', {}, withMenu),
        nav('pill', { justified: true }),
        nav('pill', { stacked: true }),
        nav('pag'),
        nav('pgr'),
      ],
    }),
  ],
};

/**
 * The colour goes into the URI unescaped, so pass a name such as teal. A hex colour would bring in
 * a #, which starts the fragment of a URI and cuts the picture short.
 */
const picture = (color: string): string =>
  `data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 2"%3E%3Crect width="4" height="2" fill="${color}"/%3E%3C/svg%3E`;

/**
 * The key in `answers` must equal the id of the Stop button, and `obj` must equal the id of the
 * carousel. Renaming either id in the tree means renaming it there too.
 */
export const bsMenus: Example = {
  family: 'bs',
  elements: [
    screenOf({
      c: 'BSContainer',
      children: [
        {
          c: 'BSDropDown',
          children: [{ c: 'BSButton', innerText: 'Rides' }, menu],
        },
        {
          c: 'BSDropDown',
          style: { marginLeft: '12px' },
          children: [
            { c: 'BSButton', innerText: 'Join', btnstyle: 'primary', split: true },
            { ...menu, rightAligned: true },
          ],
        },
        {
          c: 'BSCarousel',
          id: 'slides',
          controls: true,
          indicators: true,
          interval: 3000,
          autoStart: true,
          style: { margin: '12px 0' },
          events: ['onChangePage'],
          children: [
            { c: 'Image', src: picture('teal') },
            { c: 'Container', innerText: 'A slide with text', style: { height: '200px' } },
            { c: 'Image', src: picture('olive') },
          ],
        },
        { c: 'BSButton', id: 'pause', innerText: 'Stop', events: ['onClick'] },
      ],
    }),
  ],
  answers: { pause: [{ obj: 'slides', id: 'pause', cnt: { params: [] } }] },
};
