/*
 * Builds one page of buttons and cards out of small factories that return plain objects. The parts
 * reach `ionPage` in separate lists: the toolbar first, then the content, then the floating
 * button. Nearly everything is for looking at; only the block button asks for an event, and no
 * answers are declared.
 */
import type { Example } from '../example.ts';
import { ionPage, type Part } from './screen-of.ts';

/**
 * The label is required, so a button with just an icon passes an empty one. Further properties are
 * spread last and win over the label.
 */
const button = (label: string, more: object = {}): Part => ({ c: 'IonButton', label, ...more });
const row = (...children: Part[]): Part => ({ c: 'Container', children });
const colors = ['primary', 'secondary', 'danger', 'light', 'dark', 'vibrant', 'bright'];
/**
 * Makes one row with a button for each of the seven colours, labelled with the colour's name. The
 * page calls it three times, for 21 buttons: plain, outlined and clear. A colour added to the list
 * therefore shows up in all three rows.
 */
const colored = (more: object = {}): Part => row(...colors.map((color) => button(color, { color, ...more })));

const bar: Part = {
  c: 'IonToolbar',
  children: [
    { c: 'IonButtons', children: [button('', { icon: 'menu' }), button('Back', { icon: 'arrow-back' })] },
    { c: 'IonTitle', innerText: 'A bar with buttons' },
    { c: 'IonButtons', children: [button('Save', { color: 'primary' }), button('', { icon: 'more' })] },
  ],
};

/**
 * The properties are spread after the type, so a section can hold either a text of its own or
 * children.
 */
const section = (type: string, more: object): Part => ({ c: 'IonCardSection', type, ...more });
const text = (innerText: string): Part => ({ c: 'IonText', innerText });
/**
 * The first card puts its header and content side by side and ends in a row with a button. The
 * second nests a title section inside the content section, to show the title within the body.
 */
const cards: Part[] = [
  {
    c: 'IonCard',
    children: [
      section('header', { innerText: 'Night ride' }),
      section('content', { children: [text('Thursday at 20:30, with lights.')] }),
      {
        c: 'IonItem',
        children: [{ c: 'IonLabel', innerText: 'Twelve people' }, button('Join', { clear: true })],
      },
    ],
  },
  {
    c: 'IonCard',
    children: [
      section('content', {
        children: [section('title', { innerText: 'A title' }), text('And a text below.')],
      }),
    ],
  },
];

/** Buttons and cards of the mobile family. */
export const buttons: Example = {
  elements: [
    ionPage(
      'Buttons',
      [bar],
      [
        colored(),
        colored({ outline: true }),
        colored({ clear: true }),
        row(
          button('Left', { icon: 'add' }),
          button('Right', { icon: 'add', iconPosition: 'right' }),
          button('Only', { icon: 'add', iconPosition: 'only' }),
          button('Round', { round: true, size: 'small' }),
          button('Large', { size: 'large' }),
          button('Off', { disabled: true }),
        ),
        button('As wide as there is room', { block: true, color: 'secondary', events: ['onClick'] }),
        button('From edge to edge', { full: true }),
        ...cards,
      ],
      [button('', { icon: 'add', fab: 'bottom', fabAlignment: 'right', color: 'danger' })],
    ),
  ],
};
