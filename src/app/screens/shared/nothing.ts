/** What a list says that has no rows; hidden until the screen knows. */
export const nothing = <const N extends string>(name: N, innerText: string) =>
  ({
    class: 'Container',
    name,
    className: 'padding',
    visible: false,
    children: [{ class: 'IonText', type: 'h5', alignment: 'center', innerText }],
  }) as const;
