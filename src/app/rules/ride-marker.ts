import { encodeMarkup } from '../../shared/markup.ts';
import type { Evento } from '../documents/evento.ts';
import { difficultyOf } from './difficulty.ts';

/** How rides and events stand on the map. */

export type Marked = Pick<
  Evento,
  'Codice' | 'Titolo' | 'IndiceMorvisco' | 'DifficoltaFisica' | 'DifficoltaTecnica'
>;

export const markerOf = ({ Codice }: Pick<Marked, 'Codice'>): string => btoa(Codice);

/** The key behind a marker's id; nothing for what is no such id. */
export function keyOfMarker(id: unknown): string | undefined {
  try {
    return typeof id === 'string' && id ? atob(id) : undefined;
  } catch {
    return undefined;
  }
}

const icon = (className: string): string => `<i class="${className}"></i>`;

const group = (width: string, icons: readonly string[]): string =>
  `<div class="d-flex justify-content-between" style="${width}">${icons.join('')}</div>`;

/** The title leads to the details. Below it stand the partner's rating, from 0 to 5, and how hard the ride is. */
export function infoWindow(ride: Marked): string {
  const rating = [1, 2, 3, 4, 5].map((place) =>
    icon(`icon-spades ${place <= (ride.IndiceMorvisco ?? 0) ? 'color-primary' : 'color-vibrant'}`),
  );
  const grades = [
    ['icon-mtb-up', ride.DifficoltaFisica],
    ['icon-mtb-down', ride.DifficoltaTecnica],
  ] as const;
  return [
    `<p><a class="color-primary"><b>${encodeMarkup(ride.Titolo)}</b></a></p>`,
    '<div class="d-flex">',
    group('width:85px;margin-right:20px', rating),
    group(
      'width:40px;font-size:18px',
      grades.map(([name, grade]) => icon(`${name} ${difficultyOf(grade).className}`.trim())),
    ),
    '</div>',
  ].join('');
}
