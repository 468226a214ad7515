/** Style entries by their camel-case names. A screen sets entries; it never replaces the whole style. */
export interface Style {
  [name: string]: string | number | undefined;
}

/** What every widget takes. */
export interface Common {
  visible: boolean;
  className: string;
  readonly style: Style;
  innerText: string;
  innerHTML: string;
  /** The error shown at the element; the empty text takes it away. */
  errorText: string;
  usePopupError: boolean;
  tooltip: string;
  /** false: no key presses the element or what it holds. */
  enabled: boolean;
  /**
   * The address that a click opens, if it is known beforehand: browsers open windows only in the click itself. The screen's
   * handler opens it as ever, and where the browser has been quicker, that does nothing more.
   */
  opens: string;
  /** Milliseconds that must lie between two accepted clicks. */
  debouncingTimeout: number;
  /** false: no animation when the element comes, goes or is removed. */
  animate: boolean;
  /** Guests of a shared session see the element's data masked. */
  ds: boolean;
  rownum: number;
}
