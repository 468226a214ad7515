/*
 * Draws a progress shape and keeps it at the fraction value / maxValue. Changed properties go
 * through the table: a new look or type drops the shape and has another built soon, while a new
 * value moves the present one. Between the two there is no shape; moveTo, set and stop then do
 * nothing, and buildShape later starts from the stored value. The token in movement ties an end
 * callback to its own movement, which decides whether that end is told to the server side.
 */
import library, { type Shape } from 'progressbar.js/src/main.js';
import type {
  ProgressBar as Properties,
  ProgressBarOperations,
  ProgressEnd,
} from '../../shared/widgets/wrappers/progress-bar.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { later, owned } from '../runtime/element/owned.ts';
import { changeOf, eventOf } from '../ui/report.ts';
import { reportFault } from '../runtime/element/report-fault.ts';
import { soon } from '../ui/soon.ts';
import { endsOf, shownValue } from './progress-look.ts';

const names = ['color', 'strokeWidth', 'trailColor', 'trailWidth', 'fill', 'duration', 'easing'] as const;
type Look = Pick<Properties, (typeof names)[number] | 'textValue' | 'textColor' | 'fromColor' | 'toColor'>;

/** The library would fail at each frame of a movement of another kind. */
const easings = new Set(['linear', 'easeOut', 'easeIn', 'easeInOut', 'bounce']);

/**
 * Makes a setter that stores one setting and has the shape rebuilt, since settings take effect
 * when a shape is built.
 */
const look =
  <N extends keyof Look>(name: N) =>
  (bar: ProgressBar, value: Look[N]): void => {
    if (name === 'easing' && !easings.has(value as string)) {
      return reportFault(bar, `There is no movement of the kind "${String(value)}"`);
    }
    bar.look[name] = value;
    bar.rebuild();
  };

const properties: PropertyTable<ProgressBar, Properties> = {
  type(bar, type) {
    if (!type) return;
    // Own keys alone count, so an inherited name such as "toString" is not taken for a shape.
    if (!Object.hasOwn(library, type)) return reportFault(bar, `There is no progress shape "${type}"`);
    bar.type = type;
    // A Path can't be drawn before the id of its path is known. If the type comes first, the path
    // setter rebuilds.
    if (type !== 'Path' || bar.path) bar.rebuild();
  },
  maxValue(bar, maxValue) {
    // Zero is passed over, because values are divided by the maximum.
    if (maxValue) bar.maxValue = maxValue;
  },
  value(bar, value) {
    if (value === bar.value) return;
    // Kept even when there is no shape to move: buildShape starts from it.
    bar.value = value;
    bar.moveTo(value, () => bar.tellEnd(false));
  },
  path(bar, path) {
    if (!path || path === bar.path) return;
    bar.path = path;
    if (bar.type === 'Path') bar.rebuild();
  },
  color: look('color'),
  strokeWidth: look('strokeWidth'),
  trailColor: look('trailColor'),
  trailWidth: look('trailWidth'),
  fill: look('fill'),
  duration: look('duration'),
  easing: look('easing'),
  textValue: look('textValue'),
  textColor: look('textColor'),
  fromColor: look('fromColor'),
  toColor: look('toColor'),
};

/** A shape that fills up as its value grows. */
export class ProgressBar extends Element implements Record<keyof ProgressBarOperations, unknown> {
  declare type: Properties['type'];
  declare maxValue: number;
  declare value?: number;
  declare path?: string;
  declare look: Partial<Look>;
  /** Absent until there is something to show. */
  declare pgObj?: Shape | undefined;
  /** The movement that goes on. The library also reports the end of one that was stopped. */
  declare movement?: object | undefined;
  declare buildSoon: () => void;

  override build(definition: WidgetDefinition): void {
    Object.assign(this, { type: 'Line', maxValue: 1, look: {} });
    // Has to be there before the first property setter runs, as rebuild calls it.
    this.buildSoon = soon(this, () => this.buildShape());
    const node = document.createElement('div');
    this.create(node, definition);
    owned(this, () => this.dropShape());
    if (!Client.mainFrame.isEditing()) return;
    // In the editor a double click plays the whole way and returns to the value. The last callback
    // is empty, so no end is told.
    node.addEventListener('dblclick', () =>
      this.moveTo(this.maxValue, () => this.moveTo(this.value ?? 0, () => {})),
    );
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  // ---- The shape ----

  rebuild(): void {
    this.dropShape();
    this.buildSoon();
  }

  private dropShape(): void {
    const { pgObj: shape } = this;
    this.pgObj = undefined;
    // Without its token, a late callback from the dropped shape's movement does nothing.
    this.movement = undefined;
    if (!shape) return;
    if (shape.destroy) return shape.destroy();
    shape.stop(); // the image stays in the page
    // These styles cut the line to the progress; without them the path shows in full again.
    for (const name of ['stroke-dasharray', 'stroke-dashoffset']) shape.path.style.removeProperty(name);
  }

  private buildShape(): void {
    const { type, path, look, value } = this;
    // For a Path the id names an element around the path, whose first path is taken.
    const target = type === 'Path' ? document.getElementById(path!)?.querySelector('path') : this.domObj;
    if (!target) return;
    const { textValue, textColor, fromColor, toColor, ...options } = look;
    const ends = endsOf(fromColor, toColor);
    const step = (state: { color?: string }, shape: Shape): void => this.onStep(state, shape);
    const shape = new library[type](target, { ...options, ...ends, step });
    // Assigned before the set call below, which runs onStep: that writes the text just for the
    // current shape.
    this.pgObj = shape;
    if (textValue) {
      shape.setText?.(new Text(textValue)); // the library would take a text for markup
      if (shape.text && textColor) shape.text.style.color = textColor;
    }
    // A value of 3 with a maxValue of 10 sets 0.3. At 0 nothing is set, so the text is filled in
    // directly.
    if (value) shape.set(value / this.maxValue);
    else if (textValue) this.showText(shape);
  }

  private onStep({ color }: { color?: string }, shape: Shape): void {
    if (color) {
      shape.path.setAttribute('stroke', color);
      if (shape.text && !this.look.textColor) shape.text.style.color = color;
    }
    if (shape === this.pgObj) this.showText(shape);
  }

  private showText(shape: Shape): void {
    const { textValue } = this.look;
    if (!shape.text || !textValue?.includes('@')) return;
    // The first @ gives way to the value: "@ %" at 0.427 of 1 reads "43 %".
    shape.text.textContent = textValue.replace('@', () => shownValue(shape.value(), this.maxValue));
  }

  /** Moves the shape, if there is one, from where it is. */
  moveTo(value: number, done: () => void): void {
    const { pgObj: shape } = this;
    if (!shape) return;
    shape.stop();
    // A new object for each movement. A later movement replaces it, and set, stop and dropShape
    // clear it, so the callback of an overtaken movement finds another token and stays silent.
    const movement = (this.movement = {});
    shape.animate(value / this.maxValue, {}, () => {
      if (this.movement !== movement) return;
      // Cleared before done, which may start the next movement with a token of its own, as the
      // double click does.
      this.movement = undefined;
      done();
    });
  }

  // ---- What the server side asks and hears ----

  tellEnd(stopped: boolean): void {
    // After a stop the value is already stored. Otherwise the shape is there to be asked, since
    // dropShape would have cleared the movement.
    const value = stopped ? this.value! : this.pgObj!.value() * this.maxValue;
    const end: ProgressEnd = { value, stopped };
    const change = stopped ? [changeOf(this, 'value', value)] : [];
    Client.mainFrame.sendEvents([...change, eventOf(this, 'endAnimation', end)]);
  }

  set(value: number): void {
    if (!this.pgObj) return;
    this.movement = undefined;
    this.pgObj.set(value / this.maxValue);
    this.value = value;
    Client.mainFrame.sendEvents([changeOf(this, 'value', value)]);
  }

  stop(): void {
    const { pgObj: shape } = this;
    if (!shape || !this.movement) return;
    shape.stop();
    this.movement = undefined;
    // A shape stopped at 0.4 with a maxValue of 200 leaves the value 80.
    this.value = shape.value() * this.maxValue;
    later(this, 10, () => this.tellEnd(true));
  }
}
publish({ ProgressBar });
