/*
 * Puts segments, selects, ranges and search bars on one page, each in several states such as
 * coloured, disabled or with an error. The option lists at the top are shared by several selects,
 * and the `value` of a select refers to the `v` of an option, not to its text. The helpers wrap
 * each control in a list row and give it its default events, which the properties passed in can
 * replace. The page declares no answers.
 */
import type { Example } from '../example.ts';
import { ionPage, type Part } from './screen-of.ts';

/**
 * The values are zero-based indexes, so value 1 is M, 2 is L and 3 is XL.
 */
const sizes = ['S', 'M', 'L', 'XL'].map((n, v) => ({ n, v }));
/**
 * Values run from p0 to p4, so p2 is Bergamo. One name contains a comma on purpose of the list: a
 * multiple select takes its values joined by commas, and p3,p0 stands for "Milano, Lambrate" and
 * Como, which joined names could not express clearly.
 */
const places = ['Como', 'Lecco', 'Bergamo', 'Milano, Lambrate', 'Sondrio'].map((n, at) => ({
  n,
  v: `p${at}`,
}));
/**
 * Unlike the sizes, these count from one: January is 1 and June is 6.
 */
const months = ['January', 'February', 'March', 'April', 'May', 'June'].map((n, at) => ({ n, v: at + 1 }));

const item = (...children: Part[]): Part => ({ c: 'IonItem', children });
const label = (innerText: string): Part => ({ c: 'IonLabel', innerText });
/**
 * The select brings its own label as a property, so the row holds no separate label element.
 */
const select = (more: object): Part => item({ c: 'IonSelect', events: ['onChange'], ...more });
/**
 * Here the label is an element of its own that precedes the range in the row. Both events are
 * requested, onInput as well as onChange.
 */
const range = (name: string, more: object): Part =>
  item(label(name), { c: 'IonRange', events: ['onInput', 'onChange'], ...more });
const divider = (name: string): Part => ({ c: 'IonItem', type: 'divider', children: [label(name)] });
/**
 * The children come after the spread, so the buttons passed as arguments stand even if `more` had
 * children. The segment's value must match the value of one button, in type too: the second
 * segment uses the number 2, which is the map icon.
 */
const segment = (more: object, ...buttons: object[]): Part => ({
  c: 'IonSegment',
  events: ['onChange'],
  s: { margin: '8px 0' },
  ...more,
  children: buttons.map((button) => ({ c: 'IonSegmentButton', ...button })),
});

/**
 * Shared by the two ranges from 1 to 5, which add their own value. The other ranges set no limits
 * and leave them to the widget.
 */
const level = { min: 1, max: 5, color: 'primary', leftIcon: 'beer', rightIcon: 'medkit' };

/**
 * With `dualKnobs` the value is an object with a lower and an upper end, here 20 and 60, while the
 * single ranges take a plain number.
 */
export const controls: Example = {
  elements: [
    ionPage(
      'Controls',
      [
        {
          c: 'IonToolbar',
          children: [
            {
              c: 'IonSearchbar',
              showCancel: true,
              events: ['onChange', 'onInput'],
              placeholder: 'Search rides',
            },
          ],
        },
      ],
      [
        segment({ value: 'next' }, { label: 'Next', value: 'next' }, { label: 'Past', value: 'past' }),
        segment(
          { value: 2, color: 'danger' },
          { icon: 'home', value: 1 },
          { icon: 'map', value: 2 },
          { label: 'Off', value: 3, disabled: true },
        ),
        {
          c: 'IonList',
          children: [
            divider('Select'),
            select({ label: 'Size', list: sizes, value: 1, clear: true }),
            select({ label: 'Place', labelPosition: 'stacked', list: places, value: 'p2', canFilter: true }),
            select({ label: 'Month', labelPosition: 'floating', list: months, placeHolder: 'Any' }),
            select({ label: 'Places', list: places, multiple: true, useChips: true, value: 'p3,p0' }),
            select({ list: places, placeHolder: 'No label' }),
            select({ label: 'Wrong', list: sizes, value: 2, errorText: 'Sold out' }),
            select({ label: 'Locked', list: sizes, value: 3, disabled: true }),
            divider('Range'),
            range('Difficulty', { ...level, value: 3 }),
            range('With marks', { ...level, value: 2, snap: true, pin: true }),
            range('From and to', {
              value: { lower: 20, upper: 60 },
              dualKnobs: true,
              color: 'danger',
              pin: true,
            }),
            range('Labels', { leftLabel: 'Low', rightLabel: 'High', value: 50 }),
            range('Locked', { value: 40, disabled: true }),
          ],
        },
        { c: 'IonText', type: 'h3', innerText: 'Search bars', alignment: 'center', textColor: 'secondary' },
        { c: 'IonSearchbar', value: 'Lake', color: 'danger' },
        { c: 'IonSearchbar', disabled: true },
      ],
    ),
  ],
};
