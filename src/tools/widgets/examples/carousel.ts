/*
 * Shows a carousel of three slides with a row of buttons that change it while it is on screen.
 * Each button id is a key in `answers`, and the commands there address the carousel by its id.
 */
import { wrapperRequirements } from '../../../shared/widgets/wrappers/requirements.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { Example } from '../example.ts';
import { ionPage, type Part } from './screen-of.ts';

/**
 * The target is fixed, so this id and that of the Swiper element must stay the same.
 */
const update = (cnt: object): UiCommand => ({ obj: 'carousel', id: 'updateElement', cnt });
const button = (id: string, label: string): Part => ({ c: 'IonButton', id, label, events: ['onClick'] });
/**
 * Works directly as a callback of `map`, which passes the colour and the index: tomato, gold and
 * skyblue become slide0, slide1 and slide2.
 */
const slide = (color: string, at: number): Part => ({
  c: 'Container',
  id: `slide${at}`,
  style: { height: '240px', background: color, padding: '48px', boxSizing: 'border-box' },
  children: [button(`press${at}`, `Slide ${at}`)],
});

/**
 * Add reuses the slide factory with number 3 but empties the children, so the new slide has no
 * button. It names slide1 as its sibling, which gives the order slide0, slide3, slide1, slide2.
 * Last sends the fixed index 2, whatever has been added before.
 */
export const carousel: Example = {
  requirements: wrapperRequirements.Swiper,
  elements: [
    ionPage(
      'Carousel',
      [],
      [
        {
          c: 'Swiper',
          id: 'carousel',
          loop: true,
          navigation: true,
          pagination: 'bullets',
          keyboard: true,
          events: ['onChange'],
          children: ['tomato', 'gold', 'skyblue'].map(slide),
        },
        {
          c: 'Container',
          children: [
            button('fade', 'Fade'),
            button('cube', 'Cube'),
            button('slides', 'Slide'),
            button('add', 'Add'),
            button('last', 'Last'),
          ],
        },
      ],
    ),
  ],
  answers: {
    fade: [update({ effect: 'fade' })],
    cube: [update({ effect: 'cube' })],
    slides: [update({ effect: 'slide' })],
    add: [
      {
        obj: 'carousel',
        id: 'insertBefore',
        cnt: { child: { ...slide('green', 3), children: [] } as never, sib: 'slide1' },
      },
    ],
    last: [update({ index: 2 })],
  },
};
