/*
 * Shows a table of spinners with one row for each colour and one column for each type, 8 by 6,
 * followed by a single paused spinner.
 */
import type { Example } from '../example.ts';

const types = ['ios', 'ios-small', 'bubbles', 'circles', 'crescent', 'dots'];
/**
 * The undefined entry gives a row without a color property; its ids then begin with 'undefined-'.
 */
const colors = [undefined, 'primary', 'secondary', 'danger', 'light', 'dark', 'vibrant', 'bright'];

export const spinners: Example = {
  elements: [
    {
      id: 'table',
      c: 'Container',
      layout: 'table',
      numCols: types.length,
      s: { margin: '20px' },
      children: colors.flatMap((color) =>
        types.map((type) => ({
          id: `${color}-${type}`,
          c: 'IonSpinner',
          type,
          ...(color && { color }),
          s: { margin: '6px' },
        })),
      ),
    },
    { id: 'paused', c: 'IonSpinner', type: 'dots', paused: true, duration: 3000, s: { margin: '26px' } },
  ],
};
