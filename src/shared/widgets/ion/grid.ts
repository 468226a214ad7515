import type { Container } from '../base/container.ts';

/** Rows of twelve columns. */
export interface IonGrid extends Container {
  /** As wide as the breakpoint that the screen reaches, not as the screen. */
  fixed: boolean;
  noPadding: boolean;
}

export type Alignment = 'start' | 'center' | 'end' | 'stretch' | 'baseline';

export interface IonRow extends Container {
  verticalAlign: Alignment | '';
  noWrap: boolean;
  wrapReverse: boolean;
  alignItems: Alignment | '';
  justifyContent: 'start' | 'center' | 'end' | 'around' | 'between' | '';
}

/** Twelfths of the row, "auto" for as much as the content needs, or "fluid" for a share of what is left. */
export type Columns = number | 'auto' | 'fluid' | `${number}`;

/** From each width of the screen on, until the next one says something else. */
export interface IonCol extends Container {
  alignSelf: Alignment | '';
  xs: Columns;
  sm: Columns;
  md: Columns;
  lg: Columns;
  xl: Columns;
  offsetXs: Columns;
  offsetSm: Columns;
  offsetMd: Columns;
  offsetLg: Columns;
  offsetXl: Columns;
}
