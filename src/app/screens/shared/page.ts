import type { Checked } from '../../../server/core/ui/definition.ts';

/**
 * A screen with a way back: the bar with its title, what else stands in the bar, and the content below.
 *
 *     const tree = [page('IonNavBar', 'Bacheca', [memoList]), memoMap] as const satisfies readonly Definition[];
 */
export const page = <
  const N extends string,
  const C extends readonly unknown[],
  const B extends readonly unknown[],
>(
  bar: N,
  title: string,
  content: C & Checked<C>,
  ...besideTitle: B & Checked<B>
) =>
  ({
    class: 'IonPage',
    name: 'IonPage',
    children: [
      {
        class: 'IonHeader',
        name: 'IonHeader',
        children: [
          {
            class: 'IonNavBar',
            name: bar,
            color: 'primary',
            backButton: true,
            backButtonText: '<',
            children: [{ class: 'IonTitle', name: 'IonTitle', innerText: title }, ...besideTitle],
          },
        ],
      },
      { class: 'IonContent', name: 'IonContent', children: content },
    ],
  }) as const;

/** On wide screens lines stay as short as one can read them. */
export const columnWidth = { maxWidth: '700px', margin: '0 auto' } as const;

/** Of a picture that is not the main thing: its lower part, where people and paths are, tells more than the sky. */
export const stripStyle = {
  width: '100%',
  height: 'clamp(150px, 30vw, 240px)',
  objectFit: 'cover',
  objectPosition: '50% 65%',
} as const;

/** Holds the content of a page. */
export const column = <const C extends readonly unknown[]>(...children: C & Checked<C>) =>
  ({ class: 'Container', style: columnWidth, children }) as const;
