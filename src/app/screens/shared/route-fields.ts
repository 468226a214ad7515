import type { ElementOf } from '../../../server/core/ui/definition.ts';
import { difficultyOf } from '../../rules/difficulty.ts';
import { heading } from './editor.ts';
import { stripStyle } from './page.ts';

/** What the forms of events and of rides have in common: where it goes, and how hard it is. */

/** An address that is chosen on the map. */
export const address = <const N extends string, const F extends string, const H extends string>(
  name: N,
  input: F,
  label: string,
  handler: H,
) =>
  ({
    class: 'IonItem',
    name,
    className: 'item-indirizzo-ghost',
    _on: { onClick: handler },
    children: [
      {
        class: 'IonInput',
        name: input,
        label,
        labelPosition: 'stacked',
        disabled: true,
        className: 'input-readonly',
      },
      { class: 'IonIcon', name: 'IonIcon', icon: 'pin', itemSide: 'right' },
    ],
  }) as const;

/** A slider from 1 to 5, below its label and a badge that says what the number means. */
export const grade = <
  const I extends string,
  const B extends string,
  const R extends string,
  const H extends string,
>(
  item: I,
  label: string,
  badge: B,
  range: R,
  handler: H,
) =>
  [
    {
      class: 'IonItem',
      name: item,
      className: 'border-none',
      children: [
        { class: 'IonLabel', name: 'IonLabel', innerText: label },
        { class: 'IonBadge', name: badge, innerText: 'Bassa', className: 'color-dark bg-green' },
      ],
    },
    {
      class: 'IonItem',
      children: [
        { class: 'IonLabel', className: 'sr-only', innerText: label },
        {
          class: 'IonRange',
          name: range,
          min: 1,
          max: 5,
          step: 1,
          leftIcon: 'beer',
          rightIcon: 'medkit',
          color: 'primary',
          _on: { onInput: handler },
        },
      ],
    },
  ] as const;

/** The picture; a tap on it calls `scegliFoto`. */
export const photo = {
  class: 'IonList',
  name: 'IonListFoto',
  noLines: true,
  children: [
    heading('DividerFoto', 'FOTO'),
    {
      class: 'IonCard',
      name: 'IonCard',
      children: [
        {
          class: 'Image',
          name: 'Image',
          alt: 'Scegli la foto',
          style: stripStyle,
          _on: { onClick: 'scegliFoto' },
        },
      ],
    },
  ],
} as const;

/** An unknown grade leaves the badge as it was. */
export function showBadge(badge: ElementOf<{ class: 'IonBadge' }>, level: unknown): void {
  const { text, background } = difficultyOf(level);
  if (text) Object.assign(badge, { innerText: text, className: `${background} color-dark` });
}
