import type { ElementOf } from '../../../server/core/ui/definition.ts';
import type { Mtb } from '../../documents/mtb.ts';
import { CVDB } from '../../documents/registry.ts';
import { boughtIn } from '../../rules/bike.ts';
import type { ClubScreen } from '../screen.ts';

/** A bike in a list. */
export const bikeRow = <const T extends string, const P extends string, const H extends string>(
  template: T,
  picture: P,
  handler: H,
) =>
  ({
    class: 'IonItem',
    name: template,
    type: 'button',
    _on: { onClick: handler },
    children: [
      { class: 'IonThumbnail', name: picture, itemSide: 'left' },
      {
        class: 'IonLabel',
        name: 'IonLabel',
        children: [
          { class: 'IonText', name: 'NomeMtb', type: 'h2' },
          { class: 'IonText', name: 'DataAcquisto', type: 'h3' },
          { class: 'IonText', name: 'Descrizione', type: 'p', className: 'text-nowrap' },
        ],
      },
    ],
  }) as const;

/** What the list binds by itself. */
export const bikeTexts = { NomeMtb: 'Nome', Descrizione: 'Descrizione' } as const;

type Label = ElementOf<ReturnType<typeof bikeRow>>['IonLabel'];

export function showBike(
  { app }: ClubScreen,
  bike: Mtb,
  picture: ElementOf<{ class: 'IonThumbnail' }>,
  { DataAcquisto }: Label,
): void {
  picture.src = CVDB.Utils.getFoto(app, bike.Foto);
  DataAcquisto.innerText = boughtIn(bike);
}
