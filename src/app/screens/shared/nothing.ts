/** What a list says that has no rows; hidden until the screen knows. */
export const nothing = <const N extends string, const T extends string = 'IonText'>(
  name: N,
  innerText: string,
  textName = 'IonText' as T,
) =>
  ({
    class: 'Container',
    name,
    className: 'padding',
    visible: false,
    children: [
      { class: 'IonText', name: textName as NoInfer<T>, type: 'h5', alignment: 'center', innerText },
    ],
  }) as const;
