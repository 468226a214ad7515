import type { Waiting } from '../../coroutine.ts';
import type { Common } from '../common.ts';

/** A field for text with a toolbar. Its value is markup. */
export interface HtmlEditor extends Common {
  /** The toolbar: buttons separated by ",", groups by ";". */
  btns: string;
  hideButtonTexts: boolean;
  semantic: boolean;
  resetCss: boolean;
  removeformatPasted: boolean;
  autogrowOnEnter: boolean;
  autogrow: boolean;
  imageWidthModalEdit: boolean;
  disabled: boolean;
  value: string;
}

export interface HtmlEditorOperations {
  getSelectedText(): Waiting<string>;
  /** Shows the markup itself, or the text again. */
  switchMode(): Waiting<void>;
  replaceSelection(markup: string): void;
}
