import type { Checked, Only, Properties } from '../../../server/core/ui/definition.ts';
import { page } from './page.ts';

/** What forms are made of. */

/** An icon in the bar at the top. */
export const barButton = <const N extends string, const H extends string>(
  name: N,
  icon: string,
  label: string,
  handler: H,
) =>
  ({
    class: 'IonButton',
    name,
    icon,
    iconPosition: 'only',
    color: 'light',
    label,
    _on: { onClick: handler },
  }) as const;

export const headerButton = <const N extends string, const H extends string>(
  ...button: [name: N, icon: string, label: string, handler: H]
) => ({ ...barButton(...button), debouncingTimeout: 2000 }) as const;

/** Ends a form or a page. */
export const wideButton = <const N extends string, const H extends string>(
  name: N,
  label: string,
  color: string,
  handler: H,
) =>
  ({
    class: 'IonButton',
    name,
    label,
    color,
    block: true,
    round: true,
    debouncingTimeout: 2000,
    _on: { onClick: handler },
  }) as const;

/** What stands beside the title. */
export const barButtons = <const B extends readonly unknown[]>(...children: B & Checked<B>) =>
  ({ class: 'IonButtons', name: 'IonButtons', children }) as const;

export const saveButton = barButtons(headerButton('btnSalva', 'checkmark-circle', 'Salva', 'salva'));

/** A form that changes a document in place: its button calls `salva`, its way back `annullaModifiche`. */
export const editor = <
  const N extends string,
  const C extends readonly unknown[],
  const B extends readonly unknown[],
>(
  bar: N,
  title: string,
  fields: C & Checked<C>,
  ...beforeSave: B & Checked<B>
) => {
  const buttons = { ...saveButton, children: [...beforeSave, ...saveButton.children] } as const;
  const { children, ...whole } = page(bar, title, fields, buttons);
  const [{ children: bars, ...header }, content] = children;
  const navBar = { ...bars[0], _on: { onBackButton: 'annullaModifiche' } } as const;
  return { ...whole, children: [{ ...header, children: [navBar] }, content] } as const;
};

/** A row with a field under its label. */
export const field = <const I extends string, const F extends string, const M extends Properties<'IonInput'>>(
  name: I,
  input: F,
  label: string,
  more: Only<M, 'IonInput'>,
) =>
  ({
    class: 'IonItem',
    name,
    children: [{ class: 'IonInput', name: input, label, labelPosition: 'stacked', ...more }],
  }) as const;

/** A label that stands above the row of a choice. */
export const labelAbove = <const N extends string>(name: N, innerText: string) =>
  ({ class: 'Container', name, className: 'custom-stacked-label', innerText }) as const;

export const select = <
  const I extends string,
  const F extends string,
  const M extends Properties<'IonSelect'>,
>(
  name: I,
  input: F,
  title: string,
  more: Only<M, 'IonSelect'>,
) =>
  ({
    class: 'IonItem',
    name,
    children: [
      {
        class: 'IonSelect',
        name: input,
        title,
        label: title, // for those who can't see the one above
        labelPosition: 'hidden',
        cancelText: 'Annulla',
        okText: 'Ok',
        ...more,
      },
    ],
  }) as const;

/** A row for a day or a time, below its label. */
export const dateTime = <
  const L extends string,
  const I extends string,
  const F extends string,
  const M extends Properties<'IonDateTime'>,
>(
  above: L,
  label: string,
  name: I,
  input: F,
  more: Only<M, 'IonDateTime'>,
) =>
  [
    labelAbove(above, label),
    {
      class: 'IonItem',
      name,
      className: 'item-label-stacked',
      children: [
        {
          class: 'IonDateTime',
          name: input,
          label, // for those who can't see the one above
          labelPosition: 'hidden',
          displayFormat: 'DD/MM/YYYY' as string, // times have another one
          cancelText: 'Annulla',
          doneText: 'Ok',
          ...more,
        },
      ],
    },
  ] as const;

/** A row that is on or off. */
export const toggle = <
  const I extends string,
  const T extends string,
  const M extends Properties<'IonToggle'>,
>(
  item: I,
  text: string,
  name: T,
  more: Only<M, 'IonToggle'>,
) =>
  ({
    class: 'IonItem',
    name: item,
    children: [
      { class: 'IonLabel', name: 'IonLabel', innerText: text },
      { class: 'IonToggle', name, color: 'primary', ...more },
    ],
  }) as const;

export const heading = <const N extends string>(name: N, innerText: string) =>
  ({
    class: 'IonItem',
    name,
    type: 'divider',
    color: 'dark',
    children: [{ class: 'IonText', type: 'p', className: 'font-bold', textColor: 'primary', innerText }],
  }) as const;
