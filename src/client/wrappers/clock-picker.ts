import jquery from 'jquery';
import 'clockpicker/dist/jquery-clockpicker.js';
import { Input } from '../base/input/input.ts';
import type { WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { encodedId } from '../runtime/page-ids.ts';
import { owned } from '../runtime/element/owned.ts';

interface Clocks {
  clockpicker(options: object | 'remove'): void;
  data(name: 'clockpicker'): Clock;
}
/** The library's own object. */
interface Clock {
  /** Turns the hand to the present value, after a delay when one is given. */
  resetClock(delay?: number): void;
}

/** A text field whose time is picked on a clock. */
export class ClockPicker extends Input {
  override build(definition: WidgetDefinition): void {
    super.build(definition);
    if (Client.mainFrame.isEditing()) this.domObj.id = encodedId(this.id);
    const clocks = jquery(this.domObj) as Clocks;
    clocks.clockpicker({ autoclose: true });
    const clock = clocks.data('clockpicker');
    const reset = clock.resetClock.bind(clock);
    clock.resetClock = () => reset(); // a delayed one takes back the minutes that were picked meanwhile
    owned(this, () => clocks.clockpicker('remove')); // the clock stands beside the screen
  }
}
publish({ ClockPicker });
