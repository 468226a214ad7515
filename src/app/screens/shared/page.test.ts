import { test } from 'vitest';
import { editor } from './editor.ts';
import { column, page } from './page.ts';

test('the compiler knows misspelt names on all levels of a page', () => {
  page('bar', 'Title', [
    column(
      // @ts-expect-error a list has no "visibel"
      { class: 'IonList', visibel: false },
    ),
    {
      class: 'IonList',
      // @ts-expect-error a text has no "innerTexxt"
      children: [{ class: 'IonText', innerTexxt: 'Hello' }],
    },
  ]);
  // @ts-expect-error a button has no "lable"
  page('bar', 'Title', [], { class: 'IonButtons', children: [{ class: 'IonButton', lable: 'Save' }] });
  // @ts-expect-error a button reports no "onClcik"
  editor('bar', 'Title', [column({ class: 'IonButton', _on: { onClcik: 'save' } })]);
  // @ts-expect-error a list has no "visibel"
  editor('bar', 'Title', [{ class: 'IonList', visibel: false }]);
});
