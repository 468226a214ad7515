/*
 * Describes one screen with two forms as plain data: the first without `horizontal`, the second
 * with it and with `sm: 9` on its fields. Most inputs come from `field`; those written out in full
 * go without `formGroup`, so both kinds can be seen.
 */
import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

/**
 * `look` comes last and may replace a default; without a `type` in it the part has none.
 */
const field = (label: string, look: object = {}): Part => ({
  c: 'BSInput',
  formGroup: true,
  label,
  ...look,
});
/**
 * Gives `v` 0 to Saturday and 1 to Sunday, so the value 1 of the field `Day` stands for Sunday.
 */
const list = ['Saturday', 'Sunday'].map((n, v) => ({ v, n }));
/**
 * The three fields with a date picker share this one array, so changing it through one would
 * change it for the others.
 */
const events = ['onChange'];

export const bsForm: Example = {
  family: 'bs',
  elements: [
    screenOf({
      c: 'BSContainer',
      children: [
        {
          c: 'BSForm',
          events: ['onSubmit'],
          children: [
            { c: 'BSInput', label: 'Alone', helpText: 'Without a block' },
            field('Name', { helpText: 'As on your card', tooltip: 'First and last name' }),
            field('E-mail', { type: 'email', value: 'anna@', state: 'error', feedback: true }),
            field('Phone', { errorText: 'This number is taken', value: '123' }),
            field('Day', { type: 'select', list, value: 1 }),
            field('I have read the rules', { type: 'checkbox' }),
            { c: 'BSInput', type: 'radio', label: 'Slow', inline: true, radioGroup: 'pace' },
            { c: 'BSInput', type: 'radio', label: 'Fast', inline: true, radioGroup: 'pace' },
            {
              c: 'BSGroup',
              type: 'input',
              children: [
                { c: 'BSAddon', innerText: 'km' },
                { c: 'BSInput', label: 'Distance', type: 'number', value: 42, state: 'success' },
              ],
            },
            { c: 'BSButton', type: 'submit', innerText: 'Send', btnstyle: 'primary' },
          ],
        },
        {
          c: 'BSForm',
          horizontal: true,
          children: [
            field('Date', { id: 'date', sm: 9, type: 'date', datePicker: true, value: '2012-05-03', events }),
            field('Time', { sm: 9, type: 'time', datePicker: true, value: '10:05', events }),
            field('Both', { sm: 9, type: 'datetime', datePicker: true, helpText: 'When we leave', events }),
            field("The page's own", { sm: 9, type: 'date', value: '2012-05-03T10:05:00Z', height: 'sm' }),
            field('Notify me', { sm: 9, type: 'checkbox' }),
            field('Number', { sm: 9, type: 'static', value: '4711' }),
          ],
        },
      ],
    }),
  ],
};
