import { Element } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';

/** The general box. */
export class Container extends Element {}
publish({ Container });
