import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { Mtb } from '../../documents/mtb.ts';
import { CVDB } from '../../documents/registry.ts';
import { boughtIn } from '../../rules/bike.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { openPhoto, photoAddress } from '../shared/open-photo.ts';
import { page } from '../shared/page.ts';

const tree = [
  page('IonToolbar', 'MTB', [
    {
      class: 'IonCard',
      name: 'IonCard',
      className: 'narrow',
      children: [
        {
          class: 'IonCardSection',
          name: 'Header',
          type: 'header',
          style: { whiteSpace: 'normal' },
          children: [
            {
              class: 'IonText',
              name: 'Nome',
              type: 'span',
              className: 'font-weight-600',
              textColor: 'light',
            },
            { class: 'IonText', name: 'Data', type: 'p', textColor: 'vibrant' },
          ],
        },
        {
          class: 'Image',
          name: 'Image',
          className: 'photo-slot',
          alt: 'La foto della bici',
          _on: { onClick: 'apriFoto' },
        },
        {
          class: 'IonCardSection',
          name: 'Content',
          type: 'content',
          children: [{ class: 'IonText', name: 'Descrizione', type: 'p' }],
        },
      ],
    },
  ]),
  {
    class: 'Collection',
    name: 'dmMtb',
    of: () => Mtb,
    fills: { Nome: 'Nome', Descrizione: 'Descrizione' },
    _on: { onRowComposition: 'componi' },
  },
] as const satisfies readonly Definition[];

/** One of a member's bikes, as the others see it. */
export class MtbDettaglio extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override onLoad(options?: Routes['MtbDettaglio']): void {
    if (options?.mtb) this.dmMtb.document = options.mtb;
  }
  componi({ document: bike }: Mtb): void {
    this.Image.src = CVDB.Utils.getFoto(this.app, bike.Foto);
    this.Image.opens = photoAddress(this.app, bike.Foto);
    this.Image.style['height'] = bike.Foto ? 'auto' : ''; // the whole picture, or the place of one
    this.Data.innerText = boughtIn(bike);
  }
  *apriFoto(): Waiting<void> {
    yield* openPhoto(this.app, this.dmMtb.document?.Foto ?? null);
  }
}
publish('MtbDettaglio', MtbDettaglio);
