import type { Container } from '../base/container.ts';
import type { BSCommon } from './common.ts';

type Box = Omit<Container, keyof BSCommon> & BSCommon;

export interface BSContainer extends Box {
  /** A class in place of "container", such as "container-fluid". */
  type: string;
}

/** A row of twelve columns. */
export type BSRow = Box;

/** Columns that the cell takes, and columns left free before it, by the size of the screen. */
export interface BSCell extends Box {
  xs: number;
  sm: number;
  md: number;
  lg: number;
  offsetXs: number;
  offsetSm: number;
  offsetMd: number;
  offsetLg: number;
}
