/** The generic widgets. */
import './container/container.ts';
import './dialog.ts';
import './input.ts';
import './simple.ts';
