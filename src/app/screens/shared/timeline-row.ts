/** A past event in a list: its day, a point on the line of time, its picture and what is said of it. */
export const timelineRow = <
  const T extends string,
  const H extends string,
  const I extends readonly unknown[],
>(
  template: T,
  handler: H,
  /** Shows until the event has a picture of its own. */
  picture: string,
  info: I,
) =>
  ({
    class: 'Container',
    name: template,
    className: 'storia-template',
    _on: { onClick: handler },
    children: [
      {
        class: 'Container',
        name: 'DataEvento',
        className: 'storia-data',
        children: [
          { class: 'IonText', name: 'Data', className: 'margin-0 font-weight-600' },
          { class: 'IonText', name: 'Anno', className: 'margin-0 font-small color-vibrant' },
        ],
      },
      {
        class: 'Container',
        name: 'Timeline',
        className: 'timeline-cnt',
        children: [
          { class: 'Container', name: 'line', className: 'timeline' },
          { class: 'Container', name: 'bullet', className: 'timeline-bullet' },
        ],
      },
      {
        class: 'Container',
        name: 'Box',
        className: 'storia-box d-flex',
        style: { padding: '10px 0' },
        children: [
          {
            class: 'Image',
            name: 'Image',
            className: 'storia-img',
            src: picture,
            style: { flex: 'none', borderRadius: '6px' },
          },
          {
            class: 'Container',
            name: 'Info',
            style: { flex: '1 1 0%', minWidth: '0', marginLeft: '10px' },
            children: [
              {
                class: 'IonText',
                name: 'TitoloEvento',
                type: 'h5',
                className: 'margin-0 font-weight-600 text-nowrap color-secondary',
              },
              ...info,
            ],
          },
        ],
      },
    ],
  }) as const;
