import moment from 'moment-timezone';
import { isBytes } from '../../shared/files/text.ts';
import { classDT, DataTypes } from '../core/locale/datatypes.ts';
import { bufferToBase64 } from '../core/text/codecs.ts';

/** Values as texts, as the older synchronization sends and keeps them. Dates are readings of the clock where the process is. */

/** Stands for a missing value. */
export const nullMarker = '~~NULL~~';

/** How dates are written in changes, and in the answers to queries. */
export const dateForms = { change: 'YYYY-MM-DD HH:mm:ss', query: 'DD-MM-YYYY HH:mm:ss' } as const;

export function valueToString(value: unknown): string {
  if (value === null || value === undefined) return nullMarker;
  if (value instanceof Date) return moment(value).format(dateForms.change);
  if (typeof value === 'boolean') return value ? '-1' : '0';
  if (isBytes(value)) return `data:application/octet-stream;base64,${bufferToBase64(value)}`;
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

const isMissing = (value: unknown): boolean =>
  value === null || value === undefined || value === '' || value === nullMarker;

/** What can't be read as the datatype becomes null. */
export function stringToValue(
  text: unknown,
  datatype?: string,
  dateForm: string = dateForms.change,
): unknown {
  if (isMissing(text)) return null;
  switch (classDT(datatype)) {
    case 'dt': {
      const date = moment(text as string, dateForm, true);
      return date.isValid() ? date.toDate() : null;
    }
    case 'n': {
      if (typeof text === 'number') return text;
      const number =
        datatype === DataTypes.INT ? Number.parseInt(String(text), 10) : parseFloat(String(text));
      return Number.isNaN(number) ? null : number;
    }
    case 's':
      return typeof text === 'string' ? text : String(text);
    case 'b':
      return text === '-1' || text === -1;
  }
  return text;
}
