/** The generic widgets. */
import './alt/alt-container.ts';
import './container/container.ts';
import './dialog.ts';
import './input/input.ts';
import './menu-item.ts';
import './menu-list.ts';
import './simple.ts';
import './split-view.ts';
