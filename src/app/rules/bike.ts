import type { Mtb } from '../documents/mtb.ts';
import { vltMesi } from '../values/club-lists.ts';

/** When somebody has bought a bike, as "Marzo 2019"; empty without a month. */
export function boughtIn({ Mese, Anno }: Pick<Mtb, 'Mese' | 'Anno'>): string {
  const month = vltMesi.decodeValue(Mese)?.n;
  return month ? `${month} ${Anno ?? ''}`.trim() : '';
}
