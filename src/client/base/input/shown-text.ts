/** What a number field shows and where the caret stands. Its own value is empty while the text is no valid number. */
export interface ShownText {
  text: string;
  /** The characters behind the caret. */
  after: number;
}

/** Firefox keeps the selections of fields apart from the page's, and so to itself. */
const isApart = CSS.supports('-moz-appearance', 'none');

/** Only the page's selection reaches the text of such a field, and only while the field has the focus. */
export function readShown(field: HTMLInputElement): ShownText {
  const selection = getSelection();
  if (!selection || isApart || document.activeElement !== field) return { text: field.value, after: 0 };
  const before = extend(selection, 'backward');
  selection.collapseToEnd();
  const after = extend(selection, 'forward');
  selection.collapseToStart();
  return { text: before + after, after: after.length };
}

function extend(selection: Selection, direction: 'backward' | 'forward'): string {
  let text = selection.toString();
  for (let length = -1; text.length !== length; text = selection.toString()) {
    length = text.length;
    selection.modify('extend', direction, 'character');
  }
  return text;
}

/** Writes another text; as many characters follow the caret as before. */
export function writeShown(field: HTMLInputElement, { text, after }: ShownText): void {
  field.value = text;
  if (document.activeElement !== field) return;
  for (let i = 0; i < after; i++) getSelection()?.modify('move', 'backward', 'character');
}
