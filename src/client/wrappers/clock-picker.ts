import jquery from 'jquery';
import 'clockpicker/dist/jquery-clockpicker.js';
import { Element, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { encodedId } from '../runtime/page-ids.ts';
import { owned } from '../runtime/element/owned.ts';

interface Clocks {
  clockpicker(options: object | 'remove'): void;
}

/** A text field whose time is picked on a clock. */
export class ClockPicker extends Element {
  override build(definition: WidgetDefinition): void {
    const input = document.createElement('input');
    input.id = encodedId(this.id); // it stays while the screen is designed
    this.domObj = input;
    this.parent.appendChildObject(this, input);
    this.updateElement(definition);
    this.attachEvents(definition.events);
    const clocks = jquery(input) as Clocks;
    clocks.clockpicker({ autoclose: true });
    owned(this, () => clocks.clockpicker('remove')); // the clock stands beside the screen
  }
}
publish({ ClockPicker });
