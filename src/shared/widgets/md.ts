import type * as Buttons from './md/buttons.ts';
import type * as Fields from './md/fields.ts';
import type * as Layout from './md/layout.ts';
import type * as Tabs from './md/tabs.ts';

/** The family of the material kit. */
export interface MDWidgets {
  MDButton: Buttons.MDButton;
  MDCard: Buttons.MDCard;
  MDCardSection: Buttons.MDCardSection;
  MDCell: Layout.MDCell;
  MDContent: Layout.MDContent;
  MDDataTable: Tabs.MDDataTable;
  MDDrawer: Layout.MDDrawer;
  MDHeader: Layout.MDHeader;
  MDHeaderRow: Layout.MDHeaderRow;
  MDInput: Fields.MDInput;
  MDLayout: Layout.MDLayout;
  MDLink: Tabs.MDLink;
  MDNavigation: Layout.MDNavigation;
  MDSlider: Fields.MDSlider;
  MDTab: Tabs.MDTab;
  MDTabBar: Tabs.MDTabBar;
  MDTabPanel: Tabs.MDTabPanel;
  MDTableCell: Tabs.MDTableCell;
  MDTableRow: Tabs.MDTableRow;
  MDTableSection: Tabs.MDTableSection;
  MDText: Tabs.MDText;
  MDToggle: Fields.MDToggle;
}
