import type * as content from './bs/content.ts';
import type * as forms from './bs/forms.ts';
import type { BSCell, BSContainer, BSRow } from './bs/grid.ts';
import type * as groups from './bs/groups.ts';
import type * as navigation from './bs/navigation.ts';

/** The family of the grid kit. */
export interface BSWidgets {
  BSContainer: BSContainer;
  BSRow: BSRow;
  BSCell: BSCell;
  BSGroup: groups.BSGroup;
  BSAddon: groups.BSAddon;
  BSListItem: groups.BSListItem;
  BSMediaObject: groups.BSMediaObject;
  BSModal: groups.BSModal;
  BSText: content.BSText;
  BSButton: content.BSButton;
  BSIcon: content.BSIcon;
  BSAlert: content.BSAlert;
  BSProgress: content.BSProgress;
  BSPanel: content.BSPanel;
  BSPanelSection: content.BSPanelSection;
  BSWell: content.BSWell;
  BSNav: navigation.BSNav;
  BSNavLink: navigation.BSNavLink;
  BSNavBar: navigation.BSNavBar;
  BSNavSection: navigation.BSNavSection;
  BSDropDown: navigation.BSDropDown;
  BSDDMenu: navigation.BSDDMenu;
  BSDDMenuItem: navigation.BSDDMenuItem;
  BSCarousel: navigation.BSCarousel;
  BSForm: forms.BSForm;
  BSInput: forms.BSInput;
}
