/** The generic widgets. */
import './container/container.ts';
import './input.ts';
import './simple.ts';
