/*
 * Keeps one fixed table for charts of points and one for charts of series, and picks between them
 * by the shape that a chart type needs.
 */
import type { RowReset } from '../../../shared/wire/row-data.ts';
import { shapeOf } from './chart-data.ts';

/** What the view editor shows, for the two shapes of data. */
const samples: Record<'points' | 'series', RowReset> = {
  points: {
    columns: ['X', 'Y', 'radius', 'group'],
    data: [
      [59, 65, 1, 0],
      [801, 81, 1, 0],
      [55, 56, 0, 1],
      [28, 40, 0, 1],
      [19, 86, 2, 2],
      [27, 90, 2, 2],
    ],
  },
  series: {
    columns: ['Month', 'highValue', 'lowValue'],
    data: [
      ['January', 65, 59],
      ['February', 81, 801],
      ['March', 56, 55],
      ['April', 40, 28],
      ['May', 86, 19],
      ['June', 90, 27],
    ],
  },
};

/**
 * Copied at each call, because a widget takes these columns and rows as its own.
 */
export const sampleFor = (type?: string): RowReset => structuredClone(samples[shapeOf(type)]);
