import { Client } from '../runtime/namespace.ts';

/** The view editor, as far as widgets with an editor of their own use it. It is absent from running apps. */
interface ViewEditor {
  editProxy?: { appCmd(commands: object[]): void };
}

/** Changes a property of an element in the design, which comes back to the widget as any other change. */
export function changeDesign(id: string, property: string, value: unknown): void {
  const editor = Client.eleMap['editm'] as ViewEditor | undefined;
  editor?.editProxy?.appCmd([{ id, c: 'changeProp', n: `cst_${property}`, v: value }]);
}
