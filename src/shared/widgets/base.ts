import type { AltContainer } from './base/alt-container.ts';
import type { AppBanner } from './base/app-banner.ts';
import type { Autocomplete } from './base/autocomplete.ts';
import type { Container } from './base/container.ts';
import type { Dialog } from './base/dialog.ts';
import type { Input } from './base/input.ts';
import type { ListSorter } from './base/list-sorter.ts';
import type { Iframe, Image, Video } from './base/media.ts';
import type { MenuItem, MenuList } from './base/menu.ts';
import type { Button, Link, Meter, Svg } from './base/simple.ts';
import type { SplitView } from './base/split-view.ts';
import type { SwipeMenu } from './base/swipe-menu.ts';
import type { WebRTC } from './base/webrtc.ts';
import type { Common } from './common.ts';

export interface BaseWidgets {
  AltContainer: AltContainer;
  AppBanner: AppBanner;
  Autocomplete: Autocomplete;
  Container: Container;
  Dialog: Dialog;
  ListSorter: ListSorter;
  MenuItem: MenuItem;
  MenuList: MenuList;
  SplitView: SplitView;
  SwipeMenu: SwipeMenu;
  Button: Button;
  Iframe: Iframe;
  Image: Image;
  Link: Link;
  Meter: Meter;
  Span: Common;
  SVG: Svg;
  Video: Video;
  Input: Input;
  WebRTC: WebRTC;
}
