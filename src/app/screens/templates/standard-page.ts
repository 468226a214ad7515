import type { Checked, Only, Properties } from '../../../server/core/ui/definition.ts';

/** What all templates have in common: a page with a bar, which holds the title and buttons, and the content. */
export const standardPage = <
  const N extends string,
  const B extends Properties<'IonNavBar'>,
  const H extends readonly unknown[],
  const C extends readonly unknown[],
  const F extends readonly unknown[],
>(
  name: N,
  bar: Only<B, 'IonNavBar'>,
  inBar: H & Checked<H>,
  content: C & Checked<C>,
  ...footer: F & Checked<F>
) =>
  ({
    class: 'IonPage',
    name,
    children: [
      {
        class: 'IonHeader',
        name: 'header',
        children: [{ class: 'IonNavBar', name: 'navbar', ...bar, children: inBar }],
      },
      ...footer,
      { class: 'IonContent', name: 'content', children: content },
    ],
  }) as const;
