/** What a popup shows. `type` chooses the kind; a kind ignores the fields that are not its own. */
export type PopupOptions = MobilePopupOptions | BoxOptions;

/** The kinds that the mobile family shows. */
export type MobilePopupOptions =
  | AlertOptions
  | ActionSheetOptions
  | LoadingOptions
  | ToastOptions
  | MenuOptions;

export interface AlertOptions {
  type: 'alert';
  /** Markup, as `subtitle` and `message`. */
  title?: string;
  subtitle?: string;
  message?: string;
  /** Further class names of the box. */
  style?: string;
  maxWidth?: string;
  maxHeight?: string;
  /** Adds a search bar over the radio and checkbox entries. A text stands in it while it is empty. */
  canFilter?: boolean | string;
  inputs?: AlertInput[];
  buttons?: (string | PopupButton)[];
}

export interface AlertInput {
  id?: string;
  /** "radio", "checkbox", "textarea" or a type of input field. */
  type?: string;
  label?: string;
  class?: string;
  rows?: number;
  value?: string;
  placeholder?: string;
  focus?: boolean;
  checked?: boolean;
}

export interface PopupButton {
  text: string;
  /** Read as a whole number it is the button's result; without one the result is its position. */
  id?: string | number;
  cssClass?: string;
  destructive?: boolean;
  focus?: boolean;
  icon?: string;
  cancel?: boolean;
}

export interface ActionSheetOptions {
  type: 'actionsheet';
  title?: string;
  buttons?: (string | PopupButton)[];
}

export interface LoadingOptions {
  type: 'loading';
  /** A second one with the same id updates the one that is shown. */
  id?: string;
  message?: string;
  style?: string;
  dismiss?: boolean;
  showSpinner?: boolean;
  showBackdrop?: boolean;
  duration?: number;
}

export interface ToastOptions {
  type: 'toast';
  /** Plain text. */
  message?: string;
  style?: string;
  duration?: number;
  position?: 'bottom' | 'top' | 'middle';
  showCloseButton?: boolean;
  closeButtonText?: string;
}

export interface MenuOptions {
  type: 'menu';
  view?: string;
  refObj?: string;
  position?: string;
  offset?: unknown;
  items?: MenuEntry[];
}

export interface MenuEntry {
  id?: string;
  title?: string;
  subtitle?: string;
  icon?: string;
  style?: string;
  disabled?: boolean;
}

/** What the grid family shows. */
export interface BoxOptions {
  /** "alert" when nothing is said. A "dialog" has the given buttons, and answers with the key of the pressed one. */
  type?: 'alert' | 'confirm' | 'prompt' | 'dialog';
  /** Markup, as `message` and the labels. */
  title?: string;
  message?: string;
  /** Those of an alert are known as "ok", those of a question as "confirm" and "cancel". */
  buttons?: Record<string, { label?: string; className?: string }>;
  size?: 'small' | 'large';
  className?: string;
  /** false: no cross at its corner. */
  closeButton?: boolean;
  animate?: boolean;
  /** true: the key closes a "dialog" as well; the others it always closes. */
  onEscape?: boolean;
  /** true: so does a press beside the box. */
  backdrop?: boolean;
}
