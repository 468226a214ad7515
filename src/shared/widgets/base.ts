import type { Container } from './base/container.ts';
import type { Common } from './common.ts';

export interface BaseWidgets {
  Container: Container;
  Span: Common;
  Button: Common & { disabled: boolean };
  Input: Common & {
    value: string;
    type: string;
    placeholder: string;
    maxLength: number;
    disabled: boolean;
    readOnly: boolean;
  };
}
