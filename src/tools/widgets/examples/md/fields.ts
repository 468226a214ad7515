import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

const field = (label: string, more: object): Part => ({ c: 'MDInput', label, events: ['onChange'], ...more });
const toggle = (type: string, label: string, more: object = {}): Part => ({
  c: 'MDToggle',
  type,
  label,
  ripple: true,
  events: ['onChange'],
  style: { marginRight: '16px' },
  ...more,
});

export const mdFields: Example = {
  family: 'md',
  elements: [
    screenOf({
      c: 'Container',
      style: { padding: '16px' },
      children: [
        field('Name', { floatingLabel: true, value: 'Anna' }),
        field('Mail', {
          floatingLabel: true,
          type: 'email',
          value: 'anna@',
          errorText: 'Not yet an address',
        }),
        field('Born', { floatingLabel: true, type: 'date', value: '1990-05-03T00:00' }),
        field('Bike', {
          floatingLabel: true,
          type: 'select',
          list: ['Hardtail', 'Fully'].map((n) => ({ v: n, n })),
        }),
        field('About you', { type: 'textarea', rows: 2, fullWidth: true }),
        field('Search', { expandIcon: 'search' }),
        toggle('checkbox', 'Newsletter', { checked: true }),
        toggle('switch', 'Reminders'),
        toggle('radio', 'By mail', { group: 'way', checked: true }),
        toggle('radio', 'By phone', { group: 'way' }),
        toggle('icon-toggle', 'star', { checked: true }),
        { c: 'MDSlider', min: 0, max: 80, value: 30, events: ['onChange'] },
      ],
    }),
  ],
};
