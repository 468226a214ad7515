/*
 * Builds the mobile list widget, which turns its properties into a tag, attributes and classes,
 * keeps the radio buttons in it in step with one value, and can own a refresher. Properties pass
 * through the `properties` table by way of `updateElement`. Changes among the rows pass through
 * the child hooks, which mark each row against the one that follows it and hand row nodes to one
 * shared `LateRows`. The hooks depend on their place around the `super` call, as that changes
 * `elements`.
 */
import type { IonList as Properties } from '../../../shared/widgets/ion/list.ts';
import type { Insertion } from '../../../shared/wire/element-config.ts';
import { Container } from '../../base/container/container.ts';
import {
  Element,
  type Parent,
  type PropertySet,
  type WidgetDefinition,
} from '../../runtime/element/element.ts';
import { rootNodes } from '../../runtime/element/tree.ts';
import { publish, widgetClass } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { later } from '../../runtime/element/owned.ts';
import { report } from '../../ui/report.ts';
import { kept } from '../kept.ts';
import { flag } from '../marks.ts';
import { Ion } from '../platform.ts';
import { rowRole, setListRole } from '../../ui/reach.ts';
import { retag } from '../../ui/retag.ts';
import { markBefore } from './boundaries.ts';
import { LateRows, layOutRows } from './late-rows.ts';
import { Refresher } from './refresher.ts';
import { followRows } from './sliding.ts';

const properties: PropertyTable<IonList, Properties> = {
  noLines: flag('no-lines'),
  inset: flag('inset'),
  // The swipe listeners hang on the node itself. When `retag` leaves the list with another node,
  // that one must be followed too, or its rows would no longer slide.
  itemGroup(list, on) {
    const { domObj } = list;
    retag(list, on ? 'ion-item-group' : 'ion-list');
    if (list.domObj !== domObj) followRows(list.domObj);
  },
  radioGroup({ domObj }, on) {
    if (on) domObj.setAttribute('radio-group', 'true');
    else domObj.removeAttribute('radio-group');
    setListRole(domObj, on ? 'radiogroup' : 'list');
  },
  value(list, value) {
    // An unchanged value stops here, so it neither sets the radio buttons again nor reports
    // onChange.
    if (value === list.value) return;
    list.value = value;
    later(list, 0, () => list.checkRadio());
  },
  ...kept('refreshText', 'pullText'),
  refresher(list) {
    const scrolled = list.scrollElement();
    // A refresher that exists is kept, so a repeated property adds no second one. The list itself
    // serves as the texts, which are read once, when the refresher is made.
    if (scrolled) list.refresher ??= new Refresher(list, scrolled, list);
  },
};

interface Radio extends Element {
  domObj: HTMLElement & { value?: unknown };
}

/** The mobile list. */
export class IonList extends Container {
  declare value: unknown;
  declare sendOnChange?: boolean;
  declare refreshText?: string;
  declare pullText?: string;
  declare refresher?: Refresher;
  declare lateRows: LateRows;

  override build(definition: WidgetDefinition): void {
    definition['tag'] = definition['itemGroup'] ? 'ion-item-group' : 'ion-list';
    // Made before the base class builds, so that a row appended during the build finds it.
    this.lateRows = new LateRows();
    super.build(definition);
  }

  override updateElement(set: PropertySet): void {
    // The rows of a list in a list are those of the outer one.
    if (!this.domObj.hasAttribute('role') && !rowRole(this.parent.domObj)) {
      // Set only where no role stands yet, so a later update does not turn a radiogroup back into
      // a list.
      this.domObj.setAttribute('role', 'list');
    }
    consume(this, set, properties);
    super.updateElement(set);
    this.domObj.classList.add(`list-${Ion.platform}`);
  }
  override attachEvents(names?: string[]): void {
    this.sendOnChange = takeEvent(names, 'onChange');
    super.attachEvents(names);
  }

  /** Lets the radio button with the list's value be the one that is on. */
  checkRadio(): void {
    const type = widgetClass('IonRadio');
    for (const radio of type ? this.getElements(type) : []) {
      // The comparison is strict: a button with '1' stays off while the list's value is the number
      // 1.
      (radio as Radio).updateElement({ checked: (radio as Radio).domObj.value === this.value });
    }
    report(this, ['value'], { id: 'onChange', listened: this.sendOnChange });
  }

  // ---- In a page's content ----

  /** The node that scrolls the content in which the list stands. */
  scrollElement(): HTMLElement | undefined {
    // Looks only among the direct children of the parent's node; without such a child the list
    // gets no refresher.
    return [...(this.parent.domObj.children as Iterable<HTMLElement>)].find(
      ({ localName }) => localName === 'scroll-content',
    );
  }

  /** Called by the server side when the new data are there. */
  refreshCompleted(): void {
    this.refresher?.reset();
  }

  override setPosition(record?: number): boolean {
    layOutRows(this.domObj);
    return super.setPosition(record);
  }

  // ---- The ends of groups ----

  override appendChildObject(child: Parent, node: HTMLElement): void {
    // Must come before the append, while the last element is still the row in front of the new
    // one.
    markBefore(this.elements?.at(-1), child);
    super.appendChildObject(child, node);
    this.lateRows.add(node, this.elements?.length ?? 0);
  }
  override insertBefore(content: Insertion): Parent | undefined {
    // Asked before the insertion, after which the child would be found in either case.
    const isMoved = this.elements?.some(({ id }) => id === content.child.id);
    const child = super.insertBefore(content);
    // A move changes the neighbours at the old and the new place, so every pair is marked again;
    // the last row is paired with undefined.
    if (isMoved) this.elements!.forEach((row, place, rows) => markBefore(row, rows[place + 1]));
    return child;
  }
  override onPositionChildObject(index: number): void {
    // A row put at 1 among three touches the pairs 0 and 1, 1 and 2, and the last row with nothing
    // behind it.
    const rows = this.elements ?? [];
    markBefore(rows[index - 1], rows[index]);
    markBefore(rows[index], rows[index + 1]);
    markBefore(rows.at(-1), undefined); // the new row has stood behind it for a moment
    for (const node of rootNodes(rows[index]!)) this.lateRows.settle(node, index);
  }
  override onRemoveChildObject(child: Parent): void {
    const rows = this.elements ?? [];
    const index = rows.indexOf(child);
    // Done while the row is still listed: taking 1 out of 0, 1, 2 pairs 0 with 2. The first row
    // has none before it to mark.
    if (index > 0) markBefore(rows[index - 1], rows[index + 1]);
    super.onRemoveChildObject(child);
  }
}
publish({ IonList });
