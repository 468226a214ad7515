import type { IonContent as Properties } from '../../../shared/widgets/ion/page.ts';
import type { Parent, PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { Container } from '../../base/container/container.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { later, owned } from '../../runtime/element/owned.ts';
import { changeOf, eventOf } from '../../ui/report.ts';
import { joined } from '../kept.ts';
import { layOutRows } from '../list/late-rows.ts';
import { make } from '../../ui/make.ts';
import { flag, named } from '../marks.ts';
import { barsAround, measure, pin, unpin, type Bar } from './bars.ts';

const properties: PropertyTable<IonContent, Properties> = {
  padding: named('padding'),
  noBounce: flag('no-bounce'),
  scrollTop(content, top) {
    content.scrollSetTime = Date.now();
    content.scrollWithAnimation(content.scrollContent, top);
  },
};

/** Milliseconds from the beginning of a scroll to its report, and after a scroll of the server side without one. */
const reportAfter = 200;

/** The scrolling part of a page. It ends where the bars of the page begin. */
export class IonContent extends Container {
  /** The node that scrolls. */
  declare scrollContent: HTMLElement;
  declare padding?: string;
  declare outer?: boolean;
  declare className?: string;
  /** Sees the bars change their height, come and go. */
  declare barObserver: ResizeObserver;
  declare watchedBars: Set<HTMLElement>;

  override build(definition: WidgetDefinition): void {
    this.scrollContent = make('scroll-content');
    this.watchedBars = new Set();
    this.foreignClasses = ['has-refresher']; // from a list that can be pulled down
    // Each bar is reported when it is new, and when its height changes, before the page is painted.
    this.barObserver = new ResizeObserver(() => this.positionContent({ resetTop: true }));
    owned(this, () => this.barObserver.disconnect());
    this.watchBars();
    this.create(make('ion-content', '', this.scrollContent), definition);
  }

  override updateElement(set: PropertySet): void {
    this.purgeMyProp(set);
    if ('outer' in set || 'className' in set) {
      const { outer = this.outer, className = this.className } = set as Partial<Properties>;
      Object.assign(this, { outer, className });
      delete set['outer'];
      set['className'] = joined(outer && 'outer-content', className);
    }
    consume(this, set, properties);
    super.updateElement(set);
  }

  // ---- Scrolling ----

  override attachEvents(names?: string[]): void {
    // Whoever records a test, or shares the session, follows every scroll.
    const isListened = takeEvent(names, 'onScroll') || Client.isTestAuto || Client.clientType;
    if (isListened) this.reportScrolls();
    super.attachEvents(names);
  }

  private reportScrolls(): void {
    const { scrollContent } = this;
    let isWaiting = false;
    scrollContent.addEventListener('scroll', (event) => {
      if (isWaiting || Date.now() - (this.scrollSetTime ?? 0) < reportAfter) return;
      isWaiting = true;
      const saved = this.saveEvent(event);
      later(this, reportAfter, () => {
        isWaiting = false;
        const change = changeOf(this, 'scrollTop', scrollContent.scrollTop);
        Client.mainFrame.sendEvents([change, eventOf(this, 'onScroll', saved)]);
      });
    });
  }

  override getScrollTop(): number {
    return this.scrollContent.scrollTop;
  }
  override setScrollTop(offset: number): void {
    this.scrollContent.scrollTop = offset;
  }

  override scrollWithAnimation(node: HTMLElement, top: number): void {
    layOutRows(node);
    super.scrollWithAnimation(node, top);
  }

  override appendChildObject(_child: Parent, node: Node): void {
    this.scrollContent.append(node);
  }

  // ---- The place between the bars ----

  /** @param options.resetTop finds the place of the bars at the screen's edge anew, after a change of its size */
  positionContent({ resetTop = false }: { resetTop?: boolean } = {}): void {
    const bars = barsAround(this);
    this.watch(bars);
    if (resetTop) unpin(bars);
    const room = measure(bars);
    pin(bars);
    if (!room) return; // the last margins are still right when the page shows again
    const { style } = this.scrollContent;
    style.marginTop = `${room.top}px`;
    style.marginBottom = `${room.bottom}px`;
    this.scrollContent.toggleAttribute('above-bar', room.bottom > 0);
  }

  /** Measuring them at once would lay out the page for every content of a screen that is being built. */
  watchBars(): void {
    const bars = barsAround(this);
    if (bars.length) this.watch(bars);
    else this.positionContent();
  }
  private watch(bars: Bar[]): void {
    for (const { node } of bars) {
      if (this.watchedBars.has(node)) continue;
      this.watchedBars.add(node);
      this.barObserver.observe(node);
    }
  }

  override onResize(event?: Event): void {
    this.positionContent({ resetTop: true });
    super.onResize(event);
  }
}
publish({ IonContent });
