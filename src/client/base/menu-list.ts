import type { MenuList as Properties } from '../../shared/widgets/base/menu.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { findElemPos } from '../runtime/lookups.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { holdFocus } from '../ui/hold-focus.ts';
import { owned } from '../runtime/element/owned.ts';
import { ownClass } from '../ui/own-class.ts';
import { Container } from './container/container.ts';
import { Dialog, usualWhisker } from './dialog.ts';

const properties: PropertyTable<MenuList, Properties> = {
  className: ownClass('menu-list'),
  whisker(menu, whisker) {
    if (whisker) menu.whisker = true;
  },
};

/** Entries that show in a popup beside an element, until one is chosen or something else is pressed. */
export class MenuList extends Container {
  declare whisker?: boolean;
  /** While the menu shows. */
  declare dialog?: Dialog | undefined;
  /** Set by a widget that uses the menu and keeps the focus itself; it hears of the click before the menu hides. */
  declare changeCallback?: (event: MouseEvent) => void;

  override build(definition: WidgetDefinition): void {
    definition['className'] ??= '';
    super.build(definition);
    const { domObj } = this;
    domObj.setAttribute('role', 'menu');
    const onClick = (event: MouseEvent): void => {
      this.changeCallback?.(event);
      this.hide();
    };
    domObj.addEventListener('click', onClick, true);
    domObj.addEventListener('keydown', (event) => this.onKeyDown(event));
    if (!(this.parent instanceof Element)) domObj.remove(); // it shows only in its popup
  }

  /** A menu has none of the container's layouts and lists. */
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    Element.prototype.updateElement.call(this, set);
  }

  /** Shows the menu beside the element with that id. */
  show(ref: string): void {
    this.hide();
    const { domObj, view } = this;
    const options = { autoclose: true, ref: { id: ref, whisker: Boolean(this.whisker) } };
    const dialog = new Dialog({ id: `${this.id}-dialog`, options }, view, view);
    dialog.endWith(this);
    dialog.autoClose = (event) => this.autoHide(event);
    this.dialog = dialog;
    domObj.style.height = '';
    dialog.domObj.append(domObj);
    this.fitBeside(Client.eleMap[ref] as unknown as Element | undefined);
    dialog.positionElement();
    if (this.changeCallback) return;
    owned(dialog, holdFocus(domObj));
    this.entries()[0]?.focus();
  }

  /** A menu that is too high for both sides of its element scrolls on the larger one. */
  private fitBeside(reference: Element | undefined): void {
    if (!reference) return;
    const { domObj, dialog } = this;
    const { top, bottom } = findElemPos(reference.domObj);
    const height = domObj.offsetHeight;
    domObj.style.height = '0px';
    const frame = dialog!.domObj.offsetHeight - domObj.offsetHeight;
    const room =
      Math.floor(Math.max(top, window.innerHeight - bottom)) - frame - (this.whisker ? usualWhisker : 0);
    domObj.style.height = height > room ? `${room}px` : '';
  }

  /** Hears of every press while the menu shows. */
  autoHide(event: Event): void {
    if (!this.domObj.contains(event.target as Node)) this.hide();
  }

  hide(): void {
    this.dialog?.close();
    this.dialog = undefined;
  }

  private entries(): HTMLElement[] {
    const nodes = (this.elements ?? []).map(({ domObj }) => domObj);
    return nodes.filter((node) => node.style.display !== 'none');
  }

  private onKeyDown(event: KeyboardEvent): void {
    const { key } = event;
    const entries = this.entries();
    const at = entries.indexOf(document.activeElement as HTMLElement);
    if (!this.dialog || !entries.length) return;
    const moves: Record<string, number> = {
      ArrowDown: at + 1,
      ArrowUp: at <= 0 ? entries.length - 1 : at - 1,
      Home: 0,
      End: entries.length - 1,
    };
    if (key === 'Tab') return this.hide(); // the page goes on from where the menu was opened
    if (key in moves) entries[moves[key]! % entries.length]!.focus();
    else if (key === 'Escape') this.hide();
    else if ((key === 'Enter' || key === ' ') && at >= 0) entries[at]!.click();
    else return;
    event.preventDefault();
    event.stopPropagation();
  }
}
publish({ MenuList });
