import type { AltContainer } from './base/alt-container.ts';
import type { Container } from './base/container.ts';
import type { Dialog } from './base/dialog.ts';
import type { MenuItem, MenuList } from './base/menu.ts';
import type { SplitView } from './base/split-view.ts';
import type { Common } from './common.ts';

export interface BaseWidgets {
  AltContainer: AltContainer;
  Container: Container;
  Dialog: Dialog;
  MenuItem: MenuItem;
  MenuList: MenuList;
  SplitView: SplitView;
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
