import type { AltContainer } from './base/alt-container.ts';
import type { Container } from './base/container.ts';
import type { Common } from './common.ts';
import type { IonNavBar, IonToolbar } from './ion/bars.ts';
import type { IonRange, IonSearchbar, IonSegment, IonSegmentButton, IonSelect } from './ion/controls.ts';
import type { IonCol, IonGrid, IonRow } from './ion/grid.ts';
import type { IonItem, IonList, IonSwipe } from './ion/list.ts';
import type { IonMenu, IonSplitPane } from './ion/menu.ts';
import type { IonContent } from './ion/page.ts';
import type { IonSpinner } from './ion/spinner.ts';
import type { IonTab, IonTabs } from './ion/tabs.ts';
import type { IonBadge, IonIcon, IonLabel, IonNote, IonPicture, IonText } from './ion/text.ts';

/** The mobile family. */
export interface IonWidgets {
  IonPage: Container;
  IonHeader: Container;
  IonContent: IonContent;
  IonFooter: Container;
  IonNavController: AltContainer;
  IonNavBar: IonNavBar;
  IonToolbar: IonToolbar;
  IonGrid: IonGrid;
  IonRow: IonRow;
  IonCol: IonCol;
  IonMenu: IonMenu;
  IonSplitPane: IonSplitPane;
  IonTabs: IonTabs;
  IonTab: IonTab;
  IonList: IonList;
  IonItem: IonItem;
  IonSwipe: IonSwipe;
  IonTitle: Common;
  IonLabel: IonLabel;
  IonNote: IonNote;
  IonBadge: IonBadge;
  IonText: IonText;
  IonIcon: IonIcon;
  IonAvatar: IonPicture;
  IonThumbnail: IonPicture;
  IonSegment: IonSegment;
  IonSegmentButton: IonSegmentButton;
  IonSelect: IonSelect;
  IonRange: IonRange;
  IonSearchbar: IonSearchbar;
  IonSpinner: IonSpinner;
}
