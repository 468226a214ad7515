import type { Container } from '../base/container.ts';
import type { Button } from '../base/simple.ts';
import type { MDCommon } from './common.ts';

export interface MDButton extends Button, MDCommon {
  /** Flat when nothing is said. */
  btnType: 'raised' | 'fab' | 'mini-fab' | 'icon' | '';
  /** "primary", "accent" or a colour by its name in the kit. */
  color: string;
}

export interface MDCard extends Container, MDCommon {}

export interface MDCardSection extends Container, MDCommon {
  secType: 'title' | 'media' | 'supporting-text' | 'actions' | 'menu' | '';
  /** A line above it. */
  border: boolean;
  /** It takes the height that the card's other sections leave. */
  expand: boolean;
}
