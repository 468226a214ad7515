import type { ViewOptions } from '../../../shared/wire/element-config.ts';
import type { WidgetDefinition } from '../../runtime/element/element.ts';
import { noteOpening, pressCounts } from '../../runtime/frame/touches.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { Container } from '../../base/container/container.ts';
import { Dialog, usualWhisker, type OpenOptions } from '../../base/dialog.ts';
import { TouchGuard } from '../../runtime/pointer.ts';
import { family } from '../../ui/family.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import { enter, leave } from './layer.ts';
import { placePopover } from './popover.ts';

type Options = OpenOptions & Pick<ViewOptions, 'width' | 'height'>;

const lengthOf = (length: number | string = ''): string =>
  typeof length === 'number' ? `${length}px` : length;

/** Hosts the popup views of the server side: a page that comes up over the others, or a box, as a rule at an element. */
export class IonModal extends Dialog {
  declare opt: Options;
  /** The layer above the app; "back" finds the popup by its id. */
  declare rootObj: HTMLElement;
  declare closing?: boolean;

  override build(definition: WidgetDefinition): void {
    this.opt = (definition['options'] as Options | undefined) ?? {};
    delete definition['options'];
    const { modal, extcls, ref } = this.opt;
    this.backgroundDiv = make('ion-backdrop');
    this.backgroundDiv.addEventListener('touchmove', (event) => event.preventDefault(), { passive: false });
    const node = modal ? this.buildPage() : this.buildBox();
    if (ref?.position === 'top') this.rootObj.classList.add('popover-bottom');
    if (extcls) this.rootObj.className += ` ${extcls}`;
    if (this.opt.autoclose) this.listenToBackdrop();
    this.create(node, definition);
    family.popupPlaces().at(-1)!.append(this.rootObj);
    node.removeAttribute('id');
    this.rootObj.id = this.id;
  }

  private buildPage(): HTMLElement {
    delete this.opt.ref;
    this.wrapperObj = make('div', 'modal-wrapper');
    this.rootObj = make('ion-modal', 'modal-cmp show-page', this.backgroundDiv, this.wrapperObj);
    return this.wrapperObj;
  }

  private buildBox(): HTMLElement {
    const { width, height } = this.opt;
    this.opt.autoclose = true;
    const node = make('ion-popover-inner');
    this.wrapperObj = make('div', 'popover-content', make('div', 'popover-viewport', node));
    Object.assign(this.wrapperObj.style, { width: lengthOf(width), height: lengthOf(height) });
    const wrapper = make('div', 'popover-wrapper', this.wrapperObj);
    this.rootObj = make('ion-popover', 'popover-cmp show-page', this.backgroundDiv, wrapper);
    return node;
  }

  override getRootObject(): HTMLElement {
    return this.rootObj;
  }

  override positionElement(): void {
    const { modal, ref } = this.opt;
    delete this.opt.ref; // boxes of this family have a place of their own at their element
    super.positionElement();
    if (modal) this.rootObj.classList.add('popover-no-ref');
    else {
      const node = ref && (Client.eleMap[ref.id]?.['domObj'] as HTMLElement | undefined);
      const { position: side, offset, whiskerSize: arrow = usualWhisker } = ref ?? {};
      placePopover(this.rootObj, this.wrapperObj, node && { node, side, offset, arrow });
    }
    enter(this.rootObj);
    noteOpening(this.rootObj);
  }

  // ---- The end ----

  private listenToBackdrop(): void {
    this.autoclose = true;
    const guard = new TouchGuard();
    for (const type of ['mousedown', 'touchend']) {
      this.backgroundDiv.addEventListener(type, (event) => {
        if (guard.isOwn(event) && pressCounts(event)) this.askToClose();
      });
    }
  }
  /** Goes back from the popup's page, so that the server side decides. */
  override askToClose(): void {
    if (this.closing || this.view.dialog !== this) return;
    const button = this.rootObj.querySelector<HTMLElement>('.back-button');
    if (button) button.click();
    else Client.mainFrame.history.back();
  }

  override close(): void {
    if (this.closing) return;
    this.closing = true;
    Container.prototype.close.call(this); // its nodes stay, to be seen leaving
    leave(this.rootObj);
    const takes = !this.opt.modal ? 500 : Ion.platform === 'md' ? 250 : 400;
    setTimeout(() => {
      this.rootObj.remove();
      if (this.view.dialog !== this) return;
      this.view.dialog = undefined;
      this.view.close();
    }, takes);
  }
}
publish({ IonModal });
