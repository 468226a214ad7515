import type { Definition } from '../../../server/core/ui/definition.ts';
import { page } from '../shared/page.ts';

const text = <const N extends string, const T extends string>(name: N, innerText: T) =>
  ({ class: 'IonText', name, type: 'h5', innerText }) as const;

const pill = <const N extends string, const H extends string>(name: N, label: string, handler: H) =>
  ({ class: 'IonButton', name, label, color: 'primary', round: true, _on: { onClick: handler } }) as const;

/** On narrow phones the label takes two lines. */
const wide = <const N extends string, const H extends string>(name: N, label: string, handler: H) =>
  ({
    class: 'IonButton',
    name,
    label,
    color: 'primary',
    block: true,
    style: { height: 'auto', padding: '10px 16px', whiteSpace: 'normal' },
    _on: { onClick: handler },
  }) as const;

export const tree = [
  page('IonNavBar', 'Tesseramento', [
    {
      class: 'Container',
      name: 'cntTesti',
      className: 'padding narrow',
      children: [{ class: 'IonText', name: 'lblTestoTesseramento', type: 'p' }],
    },
    {
      class: 'Container',
      name: 'cntIscrizione',
      className: 'padding text-center narrow',
      visible: false,
      children: [
        text('txtAnnoIscrizione', ''),
        text('txtMaggiorenne', 'Iscriviti subito, specificando se sei maggiorenne o no'),
        {
          class: 'Container',
          name: 'cntButtons',
          children: [
            pill('btnMaggiorenne', 'Sono maggiorenne', 'iscriviMaggiorenne'),
            pill('btnMinorenne', 'Sono minorenne', 'iscriviMinorenne'),
          ],
        },
      ],
    },
    {
      class: 'Container',
      name: 'cntIscrizioneEseguita',
      className: 'padding text-center narrow',
      visible: false,
      children: [
        text('txtIscrizioneEseguito', ''),
        {
          class: 'IonText',
          name: 'txtRicordatiFirma',
          type: 'p',
          innerText: 'Ricordati di recarti presso la nostra sede per firmare i documenti',
        },
        wide('btnIscrizione', 'Modulo di richiesta associazione', 'stampaRichiesta'),
        wide('btnLiberatoria', 'Liberatoria', 'stampaLiberatoria'),
      ],
    },
  ]),
] as const satisfies readonly Definition[];
