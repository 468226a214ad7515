import type { BSModal as Properties } from '../../shared/widgets/bs/groups.ts';
import type { Insertion } from '../../shared/wire/element-config.ts';
import { Element, type Parent, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { later } from '../runtime/element/owned.ts';
import { Client, publish } from '../runtime/namespace.ts';
import type { Look } from '../ui/class-words.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { isWidget } from '../ui/is-widget.ts';
import { make } from '../ui/make.ts';
import { changeOf } from '../ui/report.ts';
import type { BSGroup } from './group.ts';
import { applyLook, kitId } from './helper.ts';
import { hideModal, showModal } from './kit.ts';
import { makeCross } from './nodes.ts';
import type { Place } from './place.ts';

const look: Look<Properties, Place> = { words: ['modal-content'] };

const properties: PropertyTable<BSModal, Properties> = {
  width({ dialogObj }, width) {
    dialogObj.className = width ? `modal-dialog modal-${width}` : 'modal-dialog';
  },
  closeButton(modal, closeButton) {
    modal.closeButton = closeButton;
    modal.updateCloseBtn();
  },
  visible(modal, visible, set) {
    if (Client.mainFrame.isEditing()) {
      set['visible'] = visible; // it stands in the page, and hides there like any other element
      return;
    }
    modal.visible = Boolean(visible);
    modal.visibilityChanged(modal.visible);
    if (visible) later(modal, 10, () => modal.show());
    else modal.hide();
  },
};

/** Milliseconds in which a closed modal fades. */
const fading = 200;

/**
 * A dialog over the page. When the user dismisses it, the screen that it stands for closes, if it wants to. Among other
 * elements it only hides.
 */
export class BSModal extends Element {
  /** Around the content: the whole with what is greyed, and the box that has a width. */
  declare outerObj: HTMLElement;
  declare dialogObj: HTMLElement;
  declare closeButton?: boolean;
  /** A hidden one that is "leaving" still fades: the kit could not show it again yet. */
  declare state: 'hidden' | 'shown' | 'leaving' | 'closed';

  override build(definition: WidgetDefinition): void {
    const content = make('div');
    this.dialogObj = make('div', 'modal-dialog', content);
    this.outerObj = make('div', 'modal fade', this.dialogObj);
    this.outerObj.role = 'dialog';
    this.state = 'hidden';
    this.create(content, definition);
    if (Client.mainFrame.isEditing()) this.onPageId();
    else this.outerObj.id = this.id;
    this.updateCloseBtn();
  }
  override getRootObject(): HTMLElement {
    return this.outerObj;
  }

  /** The editor shows the dialog at its place in the screen. */
  override onPageId(): void {
    const { outerObj: outer } = this;
    const isEditing = Client.mainFrame.isEditing();
    if (!isEditing) this.domObj.removeAttribute('id');
    else if (this.state === 'shown') {
      outer.classList.remove('fade'); // it goes at once
      this.hide();
      this.labelObj!.after(outer);
    }
    outer.id = kitId(this.id);
    outer.classList.toggle('fade', !isEditing);
    outer.style.display = isEditing && this.visible !== false ? 'block' : '';
    this.show();
  }

  override updateElement(set: PropertySet): void {
    applyLook(this, set, look);
    consume(this, set, properties);
    if (!Client.mainFrame.isEditing()) delete set['id']; // the outer node bears it
    super.updateElement(set);
  }

  show(): void {
    if (!this.visible || this.state !== 'hidden' || Client.mainFrame.isEditing()) return;
    // What is put before the modal later finds its place by this.
    if (!this.labelObj) this.outerObj.before((this.labelObj = make('template')));
    this.state = 'shown';
    showModal(this.outerObj, () => this.onHidden());
  }
  hide(): void {
    if (this.state !== 'shown') return;
    this.state = 'leaving';
    hideModal(this.outerObj);
  }
  private onHidden(): void {
    const isDismissed = this.state === 'shown';
    if (this.state !== 'closed') this.state = 'hidden';
    if (!isDismissed) this.show();
    else if (this.parent === this.view) {
      Client.mainFrame.sendEvents([{ obj: this.view.id, id: 'close', content: {} }]);
    } else {
      this.visible = false;
      this.visibilityChanged(false);
      Client.mainFrame.sendEvents([changeOf(this, 'visible', false)]);
    }
  }

  /** Adds the cross to the modal's header, or takes it away. */
  updateCloseBtn(): void {
    for (const child of this.elements ?? []) {
      if (!isWidget(child, 'BSGroup')) continue;
      const header = child as BSGroup;
      if (!this.closeButton || header.type !== 'modalheader') header.cross?.remove();
      // A new text has wiped it out, or the header is new.
      else if (!header.cross?.parentNode) header.domObj.prepend((header.cross ??= makeCross('modal')));
    }
  }

  override insertBefore(content: Insertion): Parent | undefined {
    const child = super.insertBefore(content);
    this.updateCloseBtn();
    return child;
  }

  /** It stands beside its screen, so it leaves the page itself, however it closes. */
  override close(_firstLevel?: boolean, triggerAnimation?: boolean): void {
    if (this.state === 'closed') return;
    const wait = this.state === 'hidden' ? 0 : fading;
    this.hide();
    this.state = 'closed';
    if (wait) setTimeout(() => super.close(true, triggerAnimation), wait);
    else super.close(true, triggerAnimation);
  }
}
publish({ BSModal });
