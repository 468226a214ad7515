/*
 * Checks which nodes and classes a field gets from its properties and surroundings. Each row's
 * first string is both the test's title and the expected layers, outermost first; the last test
 * covers the other classes.
 */
import { expect, test } from 'vitest';
import { markupOf, type Looks } from './markup.ts';

const plain = { isHorizontal: false, isGrouped: false };
const beside = { isHorizontal: true, isGrouped: false };
const grouped = { isHorizontal: false, isGrouped: true };

// With sm 9 and lg 6 the size comes from sm, the first one set; a checkbox in a horizontal form
// also gets offsets of 12 - 6 and 12 - 9.
test.each<[layers: string, looks: Partial<Looks>, around: typeof plain]>([
  ['', {}, plain],
  ['group form-group', { formGroup: true }, plain],
  ['group form-group, size col-sm-9', { formGroup: true, sm: 9, lg: 6 }, beside],
  ['group form-group form-group-lg', { formGroup: true, height: 'lg' }, beside],
  ['group form-group has-warning has-feedback', { formGroup: true, state: 'warning', feedback: true }, plain],
  ['wrapper text has-error', { type: 'text', state: 'error' }, plain],
  ['', { type: 'text', state: 'error' }, grouped],
  ['wrapper checkbox disabled, label', { type: 'checkbox', disabled: true }, plain],
  ['label radio-inline', { type: 'radio', inline: true }, plain],
  [
    'group form-group, size col-sm-9 col-lg-offset-6 col-sm-offset-3, wrapper checkbox, label',
    { type: 'checkbox', formGroup: true, sm: 9, lg: 6 },
    beside,
  ],
])('%s', (layers, looks, around) => {
  const { layers: found } = markupOf(looks, around);
  // A label that isn't inline has no classes, so its trailing space must go.
  expect(found.map(({ kind, classes }) => `${kind} ${classes}`.trim()).join(', ')).toBe(layers);
});

test('the label, the icon and the group around follow the field', () => {
  // Without formGroup in a grouped field, the state goes to the group; the label gets 12 - 9 = 3
  // columns.
  const looks = { type: 'static', sm: 9, height: 'sm', state: 'success' };
  expect(markupOf(looks, { isHorizontal: true, isGrouped: true })).toMatchObject({
    field: 'form-control-static input-sm',
    label: 'col-sm-3 control-label',
    icon: 'glyphicon glyphicon-ok-sign form-control-feedback',
    group: 'has-success',
  });
});
