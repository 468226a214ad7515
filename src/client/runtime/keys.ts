/** Names of keys and the caret of text fields. */

const named: Record<number, string> = { 27: 'ESC', 13: 'ENTER', 46: 'DEL', 8: 'BACK' };
const f1 = 112;
const f12 = 123;

/** "CTRL-S", "SHIFT-F17", "ESC": the names under which elements wait for their keys. */
export function getKey({ keyCode, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): string {
  const control = ctrlKey || metaKey;
  const prefix = `${control ? 'CTRL-' : ''}${altKey ? 'ALT-' : ''}${shiftKey ? 'SHIFT-' : ''}`;
  if (keyCode >= f1 && keyCode <= f12) {
    return `${prefix}F${keyCode - f1 + 1 + (shiftKey ? 12 : 0) + (control ? 24 : 0)}`;
  }
  return prefix + (named[keyCode] ?? String.fromCharCode(keyCode));
}

/** The caret's place, or -1 in a field that does not tell, such as one for numbers. */
export function getCursorPos(field: HTMLInputElement | HTMLTextAreaElement): number {
  try {
    return field.selectionStart ?? -1;
  } catch {
    return -1;
  }
}

export function setCursorPos(field: HTMLInputElement | HTMLTextAreaElement, place: number): void {
  try {
    field.select();
    field.setSelectionRange(place, place);
  } catch {
    // a field without a caret keeps what it has
  }
}
