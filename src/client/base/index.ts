/** The generic widgets. */
import './alt/alt-container.ts';
import './app-banner.ts';
import './autocomplete.ts';
import './button.ts';
import './container/container.ts';
import './dialog.ts';
import './iframe.ts';
import './image.ts';
import './input/input.ts';
import './list-sorter.ts';
import './menu-item.ts';
import './menu-list.ts';
import './simple.ts';
import './split-view.ts';
import './swipe-menu.ts';
import './video.ts';
