/*
 * Builds a page of form fields in four lists: dates and texts, autocompletes, switches, and radio
 * buttons. Each group is an array of list rows made by the same few helpers, and the page puts
 * them together at the end. The helpers spread the given properties last, so a single row can
 * override any default. There are no answers, so the page shows states and raises events without a
 * reply.
 */
import type { Example } from '../example.ts';
import { ionPage, type Part } from './screen-of.ts';

const cities = [
  'Bergamo',
  'Brescia',
  'Como',
  'Lecco',
  'Lodi',
  'Mantova',
  'Milano',
  'Monza',
  'Pavia',
  'Sondrio',
];
/**
 * Values start at one while the index starts at zero. The index 1 is Brescia, with value 2, and it
 * alone gets a description and an icon; for the others the condition is false, and spreading false
 * adds nothing. The City field is preset to 2 and so shows this richer option.
 */
const list = cities.map((n, v) => ({
  n,
  v: v + 1,
  ...(v === 1 && { d: 'With the lake', src: 'ion:bicycle' }),
}));

const item = (...children: Part[]): Part => ({ c: 'IonItem', children });
/**
 * For controls that take the label as a property. Those without a label are written out as plain
 * objects instead.
 */
const field = (c: string, label: string, more: object = {}): Part => ({ c, label, ...more });
/**
 * This fragment and the next are spread into the properties of a field. A field that uses neither
 * keeps the widget's default position.
 */
const stacked = { labelPosition: 'stacked' };
const floating = { labelPosition: 'floating' };
/**
 * One array shared by the fields, switches and the radio list, so it must not be changed in place.
 */
const events = ['onChange'];

/**
 * The rows go through the label positions, then the states: a placeholder alone, disabled, an
 * error and several lines. The two number fields both set numPad to 2, one without a value and
 * with limits from 0 to 50 in steps of 0.5, the other with the value 12.
 */
const texts: Part[] = [
  item(field('IonInput', 'Name', { value: 'Anna' })),
  item(field('IonInput', 'Name', { ...stacked, value: 'Anna', clear: true })),
  item(field('IonInput', 'E-mail', { ...floating, type: 'email' })),
  item(field('IonInput', 'E-mail', { ...floating, value: 'anna@example.com', color: 'danger' })),
  item(field('IonInput', 'Hidden', { labelPosition: 'hidden', placeholder: 'Without a label in view' })),
  item({ c: 'IonInput', type: 'password', placeholder: 'Password' }),
  item(field('IonInput', 'Place', { ...stacked, value: 'Bergamo', disabled: true })),
  item(field('IonInput', 'Nickname', { ...stacked, value: 'anna', errorText: 'Somebody has this name' })),
  item(field('IonInput', 'Notes', { ...stacked, type: 'textarea', rows: 3, value: 'One\nTwo' })),
  item(field('IonInput', 'Places', { id: 'places', type: 'number', numPad: 2, min: 0, max: 50, step: 0.5 })),
  item(
    field('IonInput', 'Places', { ...stacked, type: 'number', numPad: 2, value: 12, events: ['onInput'] }),
  ),
];

/**
 * Values come both as full UTC moments and as bare dates. The first is 29 February of a leap year,
 * a day that a faulty calculation would miss. The Ride value of 11 May 2024 lies within its
 * limits, which begin on 1 May 2024.
 */
const dates: Part[] = [
  item(
    field('IonDateTime', 'Date', {
      id: 'date',
      displayFormat: 'DD/MM/YYYY',
      value: '2024-02-29T20:30:00Z',
      events,
    }),
  ),
  item(field('IonDateTime', 'Born', { ...stacked, placeholder: 'dd/mm/yyyy', displayFormat: 'DD/MM/YYYY' })),
  item(
    field('IonDateTime', 'Time', {
      ...stacked,
      id: 'time',
      displayFormat: 'HH:mm',
      step: 5,
      clear: true,
      value: '2024-02-29T20:30:00Z',
    }),
  ),
  item(
    field('IonDateTime', 'Ride', {
      displayFormat: 'dddd D MMMM YYYY, HH:mm',
      value: '2024-05-11T07:00:00Z',
      min: '2024-05-01',
      max: '2026-05-31',
    }),
  ),
  item(
    field('IonDateTime', 'Expires', {
      displayFormat: 'DD/MM/YYYY',
      value: '2020-05-11',
      errorText: 'This date lies in the past',
    }),
  ),
  item({ c: 'IonDateTime', placeholder: 'Without a label', displayFormat: 'DD/MM/YYYY' }),
  item(field('IonDateTime', 'Closed', { disabled: true, displayFormat: 'DD/MM/YYYY', value: '2024-05-11' })),
];

/**
 * The same list feeds three behaviours: a preset value with an error, acceptance of values that
 * are not in the list, and automatic acceptance.
 */
const options: Part[] = [
  item(
    field('IonAutoComplete', 'City', {
      id: 'city',
      list,
      value: 2,
      events,
      errorText: 'No ride begins here',
    }),
  ),
  item(
    field('IonAutoComplete', 'Or a new one', { ...stacked, list, acceptNewValues: true, openOnFocus: true }),
  ),
  item(
    field('IonAutoComplete', 'First one counts', {
      ...stacked,
      list,
      autoAccept: true,
      clear: true,
      backdrop: 'all',
    }),
  ),
];

const label = (innerText: string): Part => ({ c: 'IonLabel', innerText });
/**
 * Unlike the fields above, these controls have a separate label element, which comes first in the
 * row. The onChange event is set for each and can be replaced through `more`.
 */
const onOff = (c: string, text: string, more: object = {}): Part => item(label(text), { c, events, ...more });
const switches: Part[] = [
  onOff('IonCheckbox', 'Check box'),
  onOff('IonCheckbox', 'On', { checked: true, color: 'danger' }),
  onOff('IonCheckbox', 'At the left', { checked: true, itemSide: 'left' }),
  onOff('IonToggle', 'Toggle'),
  onOff('IonToggle', 'On', { checked: true }),
  onOff('IonToggle', 'Off for good', { checked: true, disabled: true, color: 'secondary' }),
];
/**
 * The name is both label and value. Enduro alone gets the checked property, so the group starts
 * with one choice; the radioGroup flag on the surrounding list makes the three belong together.
 */
const radios = ['Trail', 'Enduro', 'Road'].map((name) =>
  onOff('IonRadio', name, { value: name, ...(name === 'Enduro' && { checked: true }) }),
);

/** Fields of the mobile family, in rows of a list. */
export const forms: Example = {
  elements: [
    ionPage(
      'Forms',
      [],
      [
        { c: 'IonList', children: [...dates, ...texts] },
        { c: 'IonList', children: options },
        { c: 'IonList', children: switches },
        { c: 'IonList', radioGroup: true, events, children: radios },
      ],
    ),
  ],
};
