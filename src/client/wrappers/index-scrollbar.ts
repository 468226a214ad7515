import type { IndexScrollbar as Properties } from '../../shared/widgets/wrappers/index-scrollbar.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { takeEvent } from '../ui/events.ts';
import { keepTouches } from '../ui/keep-touches.ts';
import { ownClass } from '../ui/own-class.ts';
import { pointOf } from '../runtime/pointer.ts';
import { changeOf, eventOf } from '../ui/report.ts';
import { soon } from '../ui/soon.ts';
import { entriesOf } from './index-entries.ts';

const drawnAnew =
  (name: 'minValue' | 'maxValue' | 'list' | 'listStyle') =>
  (bar: IndexScrollbar, value: unknown): void => {
    Object.assign(bar, { [name]: value });
    bar.drawSoon();
  };

const properties: PropertyTable<IndexScrollbar, Properties> = {
  minValue: drawnAnew('minValue'),
  maxValue: drawnAnew('maxValue'),
  list: drawnAnew('list'),
  listStyle: drawnAnew('listStyle'),
  value(bar, value) {
    bar.value = value;
    bar.mark();
  },
  valueStyle(bar, look) {
    bar.valueStyle = look;
    bar.mark();
  },
  className: ownClass('index-scrollbar'),
};

/** Steps of the keys, which go along the bar whichever way it lies. */
const steps: Record<string, number> = {
  ArrowUp: -1,
  ArrowLeft: -1,
  ArrowDown: 1,
  ArrowRight: 1,
  Home: -Infinity,
  End: Infinity,
};

/** A strip of short entries over which the user drags, or of which one is pressed. */
export class IndexScrollbar extends Element {
  declare list?: unknown;
  declare minValue?: string | number;
  declare maxValue?: string | number;
  declare listStyle?: string;
  declare valueStyle?: string;
  declare value?: string | number | undefined;
  declare drawSoon: () => void;
  declare sendChange?: boolean;
  declare sendInput?: boolean;

  override build(definition: WidgetDefinition): void {
    const node = document.createElement('div');
    node.className = 'index-scrollbar';
    this.drawSoon = () => {};
    this.create(node, definition);
    this.drawSoon = soon(this, () => this.draw());
    this.draw();
    if (!Client.mainFrame.isEditing()) this.listen(node);
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  override attachEvents(names?: string[]): void {
    this.sendChange = takeEvent(names, 'onChange');
    this.sendInput = takeEvent(names, 'onInput');
    super.attachEvents(names);
  }

  // ---- Drawing ----

  private draw(): void {
    const entries = entriesOf(this.list, this.minValue, this.maxValue).map((text) => {
      const entry = document.createElement('span');
      entry.textContent = text;
      return entry;
    });
    this.domObj.replaceChildren(...entries);
    this.domObj.ariaValueMin = '0';
    this.domObj.ariaValueMax = String(Math.max(entries.length - 1, 0));
    this.mark();
  }

  private entries(): HTMLElement[] {
    return [...this.domObj.children] as HTMLElement[];
  }

  /** Gives all entries their look, and the one that is the value its own besides. */
  mark(): void {
    const { value, listStyle = '', valueStyle = '' } = this;
    const now = value || value === 0 ? String(value) : undefined;
    const entries = this.entries();
    for (const entry of entries) {
      const looks = entry.textContent === now ? [listStyle, valueStyle] : [listStyle];
      entry.className = looks.filter((look) => look && !look.includes(':')).join(' ');
      entry.style.cssText = looks.filter((look) => look?.includes(':')).join(';');
    }
    this.domObj.ariaValueNow = String(Math.max(entries.findIndex((one) => one.textContent === now), 0)); // prettier-ignore
    this.domObj.ariaValueText = now ?? '';
  }

  // ---- What the user does ----

  private listen(node: HTMLElement): void {
    node.setAttribute('role', 'slider');
    node.tabIndex = 0;
    node.addEventListener('mousemove', (event) => {
      if (event.buttons) this.pick(this.entryAt(event.target), event, true);
    });
    node.addEventListener('mouseup', (event) => this.pick(this.entryAt(event.target), event));
    node.addEventListener('touchmove', (event) => this.pick(this.entryLevelWith(event), event, true), {
      passive: true,
    });
    node.addEventListener('touchend', (event) => this.pick(this.entryLevelWith(event), event));
    node.addEventListener('keydown', (event) => this.onKeyDown(event));
    keepTouches(node);
  }

  private entryAt(target: EventTarget | null): HTMLElement | undefined {
    return this.entries().find((entry) => entry === target);
  }

  /** A finger that slides off the bar sideways goes on picking: only its way along the bar counts. */
  private entryLevelWith(event: Event): HTMLElement | undefined {
    const { left, top, width, height } = this.domObj.getBoundingClientRect();
    const { x, y } = pointOf(event);
    const isWide = width > height;
    const found = document.elementFromPoint(isWide ? x : left + width / 2, isWide ? top + height / 2 : y);
    return this.entryAt(found);
  }

  private onKeyDown(event: KeyboardEvent): void {
    const step = Object.hasOwn(steps, event.key) && steps[event.key];
    const entries = this.entries();
    if (!step || !entries.length) return;
    event.preventDefault();
    const now = entries.findIndex((entry) => entry.textContent === String(this.value));
    this.pick(entries[Math.min(Math.max(now + step, 0), entries.length - 1)], event);
  }

  /** What is passed on the way counts only for a screen that listens to it. */
  private pick(entry: HTMLElement | undefined, event: Event, isOnTheWay = false): void {
    const text = entry?.textContent;
    if (!text || text === String(this.value) || (isOnTheWay && !this.sendInput)) return;
    const content = this.saveEvent(event);
    const events = [changeOf(this, 'value', text)];
    if (this.sendChange) events.push(eventOf(this, 'onChange', content));
    if (this.sendInput) events.push(eventOf(this, 'onInput', content));
    this.value = text;
    this.mark();
    Client.mainFrame.sendEvents(events);
  }
}
publish({ IndexScrollbar });
