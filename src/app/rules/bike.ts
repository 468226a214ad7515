import type { Mtb } from '../documents/mtb.ts';
import { vltMesi } from '../values/club-lists.ts';
import { emptyFields } from './empty-fields.ts';

/** When somebody has bought a bike, as "Marzo 2019"; empty without a month. */
export function boughtIn({ Mese, Anno }: Pick<Mtb, 'Mese' | 'Anno'>): string {
  const month = vltMesi.decodeValue(Mese)?.n;
  return month ? `${month} ${Anno ?? ''}`.trim() : '';
}

/** What a member still has to say about a bike before it can be saved. */
export const missingOfBike = ({ Nome, Descrizione, Mese, Anno, Foto }: Readonly<Partial<Mtb>>): string[] =>
  emptyFields({ 'Nome bici': Nome, Descrizione, Mese, Anno, Foto });
