/*
 * Describes two rows of cells as plain data, one with widths and one without.
 */
import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

/**
 * `spans` goes to the cell, while the border and the tooltip `Columns` belong to the text inside.
 */
const cell = (text: string, spans: object): Part => ({
  c: 'BSCell',
  ...spans,
  children: [{ c: 'Span', innerText: text, tooltip: 'Columns', style: { border: '1px solid' } }],
});

/**
 * The first row adds up to twelve: 3, an offset of 3, then 6.
 */
export const bsGrid: Example = {
  family: 'bs',
  elements: [
    screenOf({
      c: 'BSContainer',
      children: [
        {
          c: 'BSRow',
          children: [
            cell('Three of twelve', { md: 3 }),
            cell('Six', { md: 6, offsetMd: 3, tooltip: 'Half' }),
          ],
        },
        { c: 'BSRow', children: [cell('A third', {}), cell('Another', {})] },
      ],
    }),
  ],
};
