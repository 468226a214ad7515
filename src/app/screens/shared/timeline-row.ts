import type { Checked } from '../../../server/core/ui/definition.ts';

/**
 * An event in a list: its day, a point on the line of time, and a box with its picture, its title and what else there is to
 * say. Lists that stand in one screen end their elements' names with a letter of their own.
 */
export const timelineRow = <
  const T extends string,
  const S extends string,
  const I extends string,
  const P extends object,
  const H extends string,
  const D extends readonly unknown[],
  const B extends readonly unknown[],
>(
  names: { template: T; letter: S; info: I },
  picture: P,
  handler: H,
  belowDay: D & Checked<D>,
  ...belowTitle: B & Checked<B>
) => {
  const s: S = names.letter;
  return {
    class: 'Container',
    name: names.template,
    className: 'storia-template',
    _on: { onClick: handler },
    children: [
      {
        class: 'Container',
        name: `DataEvento${s}`,
        className: 'storia-data',
        children: [
          { class: 'IonText', name: `Data${s}`, className: 'margin-0 font-weight-600' },
          { class: 'IonText', name: `Anno${s}`, className: 'margin-0 font-small color-vibrant' },
          ...belowDay,
        ],
      },
      {
        class: 'Container',
        name: `Timeline${s}`,
        className: 'timeline-cnt',
        children: [
          { class: 'Container', name: 'line', className: 'timeline' },
          { class: 'Container', name: 'bullet', className: 'timeline-bullet' },
        ],
      },
      {
        class: 'Container',
        name: `Box${s}`,
        className: 'storia-box d-flex',
        style: { padding: '10px 0' },
        children: [
          { class: 'Image', name: `Image${s}`, className: 'storia-img', ...picture },
          {
            class: 'Container',
            name: names.info,
            style: { flex: '1 1 0%', minWidth: '0', marginLeft: '10px' },
            children: [
              {
                class: 'IonText',
                name: `TitoloEvento${s}`,
                type: 'h5',
                className: 'margin-0 font-weight-600 color-secondary',
              },
              ...belowTitle,
            ],
          },
        ],
      },
    ],
  } as const;
};

/** A number that belongs to the event, and a sign that there are photos of it. */
export const numberAndPhotos = <const S extends string, const N extends string>(s: S, number: N) =>
  ({
    class: 'Container',
    name: `Container${s}`,
    className: 'd-flex justify-content-between',
    children: [
      { class: 'IonText', name: number, className: 'margin-0 font-small color-vibrant' },
      {
        class: 'IonIcon',
        name: `IcoFacebook${s}`,
        icon: 'camera',
        className: 'color-vibrant',
        visible: false,
      },
    ],
  }) as const;
