import type { BSCarousel as Properties } from '../../shared/widgets/bs/navigation.ts';
import type { Insertion } from '../../shared/wire/element-config.ts';
import { Container } from '../base/container/container.ts';
import { widgetsOf } from '../base/container/layout.ts';
import { Element, type Parent, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { later, owned } from '../runtime/element/owned.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { words } from '../runtime/words.ts';
import type { Look } from '../ui/class-words.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { takeEvent } from '../ui/events.ts';
import { make } from '../ui/make.ts';
import { eventOf } from '../ui/report.ts';
import { applyLook, kitId, naming } from './helper.ts';
import { setCarousel, slide, startCarousel, type Slid, type SlideCommand } from './kit.ts';
import { leaveToKit } from './nodes.ts';
import type { Place } from './place.ts';

const look: Look<Properties, Place> = { words: ['carousel slide'] };

const properties: PropertyTable<BSCarousel, Properties> = {
  controls(carousel, controls) {
    carousel.controls = controls;
    carousel.updateControls();
  },
  indicators(carousel, indicators) {
    carousel.indicators = indicators;
    carousel.updateIndicators();
  },
  interval: ({ domObj }, interval) => setCarousel(domObj, 'interval', interval),
  wrap: ({ domObj }, wrap) => setCarousel(domObj, 'wrap', wrap),
  keyboard: ({ domObj }, keyboard) => setCarousel(domObj, 'keyboard', keyboard),
  autoStart(carousel, on) {
    if (on) later(carousel, 10, () => carousel.cycle());
  },
};

/** What the kit writes at slides, which may be the children's own nodes. */
const slideClasses = ['item', 'active', 'next', 'prev', 'left', 'right'];

/** Shows one child at a time; the user and the server side move on to others. */
export class BSCarousel extends Container {
  declare controls?: boolean;
  declare indicators?: boolean;
  declare innerObj: HTMLElement;
  declare leftObj?: HTMLElement | undefined;
  declare rightObj?: HTMLElement | undefined;
  declare indObj?: HTMLElement | undefined;
  /** The nodes around the children that are no slides themselves. */
  declare wrappers: Map<Parent, HTMLElement>;
  declare sendsPages: boolean;

  override build(definition: WidgetDefinition): void {
    this.innerObj = make('div', 'carousel-inner');
    this.wrappers = new Map();
    const node = make('div', '', this.innerObj);
    node.dataset['ride'] = 'carousel';
    this.create(node, definition);
    if (Client.mainFrame.isEditing()) this.onPageId();
    owned(
      this,
      startCarousel(node, (slid) => this.onSlid(slid)),
    );
  }
  override onPageId(): void {
    this.domObj.id = kitId(this.id);
    for (const node of [this.leftObj, this.rightObj]) node?.setAttribute('href', this.address());
    for (const node of this.indObj?.children ?? []) node.setAttribute('data-target', this.address());
  }
  override updateElement(set: PropertySet): void {
    applyLook(this, set, look);
    consume(this, set, properties);
    super.updateElement(set);
  }
  override attachEvents(names?: string[]): void {
    this.sendsPages = takeEvent(names, 'onChangePage');
    super.attachEvents(names);
  }

  private onSlid({ direction, relatedTarget }: Slid): void {
    this.updateIndicators();
    if (!this.sendsPages) return;
    const { children } = this.innerObj;
    const place = [...children].indexOf(relatedTarget);
    const page = place < 0 ? children.length : place;
    Client.mainFrame.sendEvents([eventOf(this, 'onChangePage', { direction, page })]);
  }

  // ---- What the server side asks for ----

  next(): void {
    this.run('next');
  }
  prev(): void {
    this.run('prev');
  }
  pause(): void {
    this.run('pause');
  }
  cycle(): void {
    this.run('cycle');
  }
  goto(place: number): void {
    this.run(Number(place));
  }
  private run(command: SlideCommand): void {
    if (this.domObj.isConnected) slide(this.domObj, command);
  }

  // ---- What moves the slides ----

  /** How the kit's markup names the carousel. */
  private address(): string {
    return naming(kitId(this.id));
  }

  updateControls(): void {
    if (this.controls) {
      this.leftObj ??= this.addControl('left', 'prev', words.previous);
      this.rightObj ??= this.addControl('right', 'next', words.next);
      return;
    }
    this.leftObj?.remove();
    this.rightObj?.remove();
    this.leftObj = this.rightObj = undefined;
  }
  private addControl(side: string, command: string, text: string): HTMLElement {
    const icon = make('span', `glyphicon glyphicon-chevron-${side}`);
    icon.ariaHidden = 'true';
    const control = make('a', `${side} carousel-control`, icon, make('span', 'sr-only', text));
    control.setAttribute('href', this.address());
    control.dataset['slide'] = command;
    leaveToKit(control);
    this.domObj.insertBefore(control, this.indObj ?? null); // the keyboard comes to the dots last
    return control;
  }

  /** Gives every slide its dot. */
  updateIndicators(): void {
    if (!this.indicators) {
      this.indObj?.remove();
      this.indObj = undefined;
      return;
    }
    if (!this.indObj) this.domObj.append((this.indObj = make('ol', 'carousel-indicators')));
    const { children: dots } = this.indObj;
    const { length } = this.innerObj.children;
    while (dots.length > length) dots[dots.length - 1]!.remove();
    while (dots.length < length) this.indObj.append(this.makeIndicator(dots.length));
    const shown = this.shown();
    for (const [place, dot] of [...dots].entries()) dot.classList.toggle('active', place === shown);
  }
  private makeIndicator(place: number): HTMLElement {
    const dot = make('li');
    dot.dataset['target'] = this.address();
    dot.dataset['slideTo'] = String(place);
    if (place) dot.style.marginLeft = '4px';
    leaveToKit(dot);
    return dot;
  }
  /** The place of the slide that shows. */
  private shown(): number {
    return [...this.innerObj.children].findIndex((node) => node.classList.contains('active'));
  }

  // ---- Slides ----

  override appendChildObject(child: Parent, node: HTMLElement): void {
    const isOwn = node instanceof HTMLDivElement;
    if (isOwn && child instanceof Element) {
      child.foreignClasses = [...(child.foreignClasses ?? []), ...slideClasses];
    }
    const item = isOwn ? node : make('div', '', node);
    if (!isOwn) this.wrappers.set(child, item);
    item.classList.add('item');
    if (!this.innerObj.hasChildNodes()) item.classList.add('active');
    this.innerObj.append(item);
    this.updateIndicators();
  }
  override insertBefore(content: Insertion): Parent | undefined {
    const child = super.insertBefore(content);
    this.arrangeSlides();
    return child;
  }
  /** Children are put beside each other's nodes, which may lie inside slides. */
  private arrangeSlides(): void {
    for (const child of (this.elements ?? []).flatMap(widgetsOf)) {
      const root = child.getRootObject();
      const item = this.wrappers.get(child);
      if (item && root.parentNode !== item) item.append(root);
    }
    const items = (this.elements ?? [])
      .flatMap(widgetsOf)
      .map((child) => this.wrappers.get(child) ?? child.getRootObject());
    for (const [place, item] of items.entries()) {
      const at = this.innerObj.children[place];
      if (at !== item) this.innerObj.insertBefore(item, at ?? null);
    }
    this.updateIndicators();
  }
  override onRemoveChildObject(child: Parent): void {
    if (!(child instanceof Element)) return;
    const { innerObj, wrappers } = this;
    const item = wrappers.get(child) ?? child.getRootObject();
    const place = [...innerObj.children].indexOf(item);
    wrappers.delete(child);
    later(this, 10, () => {
      item.remove();
      const { children } = innerObj;
      const [shows] = innerObj.querySelectorAll(':scope > :is(.active, .next, .prev)');
      if (!shows) children[Math.min(place, children.length - 1)]?.classList.add('active');
      this.updateIndicators();
    });
  }
}
publish({ BSCarousel });
