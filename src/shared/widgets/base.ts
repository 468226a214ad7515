import type { Common } from './common.ts';

export interface BaseWidgets {
  Container: Common;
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
