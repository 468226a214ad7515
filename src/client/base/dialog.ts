import type { DialogOptions, DialogReference } from '../../shared/widgets/base/dialog.ts';
import { Element, type WidgetDefinition } from '../runtime/element/element.ts';
import { findElemPos } from '../runtime/lookups.ts';
import { appContainer, Client, publish } from '../runtime/namespace.ts';
import type { View } from '../runtime/view.ts';
import {
  opposite,
  placeBeside,
  placeWhisker,
  sizeOf,
  type Box,
  type Placement,
  type Side,
  type WhiskerPlace,
} from '../ui/geometry.ts';
import { family } from '../ui/family.ts';
import { holdFocus } from '../ui/hold-focus.ts';
import { later, listen, owned } from '../runtime/element/owned.ts';
import { Container } from './container/container.ts';

/** The reference with the side on which the whisker went. */
export interface PlacedReference extends DialogReference {
  whiskerPosition?: Side;
}

export interface OpenOptions extends DialogOptions {
  ref?: PlacedReference;
}

const sides = ['top', 'right', 'bottom', 'left'] as const;
/** px */
export const usualWhisker = 9;
/** How much smaller the inner triangle of a whisker is: what stands out is its border. */
const whiskerBorder = 0.5;

/** A popup: its content lies in a layer above the page. */
export class Dialog extends Container {
  declare opt: OpenOptions;
  /** The layer that covers the view. */
  declare backgroundDiv: HTMLElement;
  /** What is measured and moved. */
  declare wrapperObj: HTMLElement;
  declare autoclose?: boolean;
  /** Stops the listening for presses outside. */
  declare stopAutoClose?: () => void;

  override build(definition: WidgetDefinition): void {
    this.opt = (definition['options'] as OpenOptions | undefined) ?? {};
    delete definition['options'];
    super.build(definition);
    const { modal, extcls, autoclose } = this.opt;
    this.backgroundDiv = document.createElement('div');
    this.backgroundDiv.className = modal ? 'dialog-ext-modal' : 'dialog-ext';
    if (extcls) this.backgroundDiv.className += ` ${extcls}`;
    this.wrapperObj = this.domObj;
    this.domObj.classList.add('dialog-int');
    this.backgroundDiv.append(this.domObj);
    this.layerHome().append(this.backgroundDiv);
    if (this.parent instanceof Element) this.endWith(this.parent);
    if (autoclose) this.listenOutside(modal ? this.backgroundDiv : this.view.domObj);
  }

  /**
   * What an element opens inside a modal dialog goes into that too, and what a screen opens into the topmost one: nothing else
   * can be seen and pressed then.
   */
  private layerHome(): HTMLElement {
    const { parent, view } = this;
    const dialog =
      parent instanceof Element
        ? parent.domObj.closest<HTMLElement>('dialog, .modal')
        : family.popupPlaces().slice(1).at(-1);
    return dialog ?? view.domObj;
  }

  /** A popup does not outlive the element that has opened it. */
  endWith(opener: Element): void {
    owned(
      this,
      owned(opener, () => this.close()),
    );
  }

  override close(): void {
    if (Client.eleMap[this.id] !== (this as unknown)) return;
    super.close(true);
    this.backgroundDiv.remove();
    const view: View = this.view;
    if (view.dialog !== this) return;
    view.dialog = undefined;
    view.close();
  }

  // ---- Presses outside ----

  private listenOutside(area: HTMLElement): void {
    this.autoclose = true;
    const onPress = (event: Event): void => this.autoClose(event, this);
    const stops = [listen(this, area, 'mousedown', onPress), listen(this, area, 'touchend', onPress)];
    this.stopAutoClose = () => stops.forEach((stop) => stop());
  }
  /** Called for every press; whoever opens a dialog may put a function of its own here. */
  autoClose(event: Event, _dialog: Dialog): void {
    if (!this.wrapperObj.contains(event.target as Node)) this.askToClose();
  }
  /** The server decides whether its view closes. */
  protected askToClose(): void {
    this.stopAutoClose?.();
    Client.mainFrame.sendEvents([{ obj: this.view.id, id: 'close', content: {} }]);
  }

  // ---- The keyboard ----

  /** The popup of a view takes the focus and gives it back, unless it is only a notice. */
  private takeFocus(): void {
    const { domObj: body } = this;
    if (body.hasAttribute('role')) return;
    const { modal, autoclose } = this.opt;
    const [heading] = body.querySelectorAll('h1, h2, h3, h4, h5, h6, [role="heading"]');
    body.setAttribute('role', 'dialog');
    if (heading) {
      heading.id ||= `${this.id}-heading`;
      body.setAttribute('aria-labelledby', heading.id);
    }
    if (modal) body.setAttribute('aria-modal', 'true');
    if (!modal && !autoclose) return;
    owned(this, holdFocus(body));
    body.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape' || event.defaultPrevented || !this.autoclose) return;
      event.stopPropagation();
      this.askToClose();
    });
  }

  // ---- The place ----

  /** Puts the popup where its options say. Whoever fills a dialog calls this when the content is there. */
  positionElement(): void {
    const { position, timeout, ref } = this.opt;
    const { style } = this.wrapperObj;
    if (typeof position === 'string') {
      for (const side of sides) if (position.includes(side)) style.setProperty(`margin-${side}`, '0px');
    } else if (position) {
      for (const side of sides) if (position[side]) style[side] = position[side];
      style.position = 'absolute';
    }
    if (timeout) later(this, timeout, () => this.close());
    const reference = ref && (Client.eleMap[ref.id] as unknown as Element | undefined);
    if (reference?.domObj) this.placeAt(reference.domObj, ref!);
    if (this.view?.dialog === this) this.takeFocus();
    else if (!this.opt.autoclose) this.domObj.setAttribute('role', 'alert'); // an element says what is wrong with it
  }

  private placeAt(node: HTMLElement, ref: PlacedReference): void {
    const { wrapperObj } = this;
    const whisker = ref.whisker ? ref.whiskerSize || usualWhisker : 0;
    const reference = findElemPos(node);
    const placement = placeBeside({
      side: ref.position ?? 'bottom',
      reference,
      popup: sizeOf(findElemPos(wrapperObj)),
      area: sizeOf(findElemPos(appContainer())),
      windowHeight: window.innerHeight,
      whisker,
      offset: ref.offset ?? 0,
    });
    if (!placement) {
      delete this.opt.ref;
      return;
    }
    wrapperObj.style.position = 'absolute';
    moveTo(wrapperObj, placement);
    this.follow(node);
    ref.whiskerPosition = placement.whiskerSide;
    if (!ref.whisker) return;
    const style = getComputedStyle(wrapperObj);
    this.createWhisker(style, placement, reference, whisker, whisker - whiskerBorder, whiskerBorder);
  }

  /** Goes along when the popup's element is scrolled, or moves with the window's size. */
  private follow(node: HTMLElement): void {
    const way = (): [x: number, y: number] => {
      const [to, from] = [node, this.backgroundDiv].map((at) => at.getBoundingClientRect());
      return [to!.left - from!.left, to!.top - from!.top];
    };
    const [x, y] = way();
    const keepUp = (): void => {
      const [newX, newY] = way();
      // The popup and its whisker: the layer itself goes on covering the page.
      for (const part of this.backgroundDiv.children) {
        (part as HTMLElement).style.translate = `${newX - x}px ${newY - y}px`;
      }
    };
    listen(this, document, 'scroll', keepUp, { capture: true, passive: true });
    listen(this, window, 'resize', keepUp);
  }

  /** Draws the triangle that points from the popup to its reference. */
  createWhisker(
    style: CSSStyleDeclaration,
    { whiskerSide }: Placement,
    reference: Box,
    outerSize: number,
    innerSize: number,
    shift: number,
  ): void {
    const borders = getBorderWidth(style);
    const place = this.calculateWhiskerCoord(whiskerSide, reference, outerSize, borders, shift);
    const tip = opposite(whiskerSide);
    const draw = (name: string, size: number, color: string, top: number, left: number): void => {
      const node = document.createElement('div');
      node.className = name;
      for (const side of sides) {
        node.style.setProperty(`border-${side}-width`, side === whiskerSide ? '0' : `${size}px`);
      }
      node.style.setProperty(`border-${tip}-color`, color || 'transparent');
      this.wrapperObj.parentElement!.append(node);
      moveTo(node, { top, left });
    };
    const edge = style.getPropertyValue(`border-${whiskerSide}-color`);
    draw('whisker-ext', outerSize, edge, place.wExtTop, place.wExtLeft);
    draw('whisker-int', innerSize, style.backgroundColor, place.wIntTop, place.wIntLeft);
  }

  /** The corners of the whisker's two triangles. */
  calculateWhiskerCoord(
    side: Side,
    reference: Box,
    outerSize: number,
    borders: Box,
    shift: number,
  ): WhiskerPlace {
    const popup = findElemPos(this.wrapperObj);
    return placeWhisker(side, { reference, popup, borders }, outerSize, shift);
  }
}
publish({ Dialog });

function getBorderWidth(style: CSSStyleDeclaration): Box {
  const width = (side: Side): number =>
    Number.parseFloat(style.getPropertyValue(`border-${side}-width`)) || 0;
  return { top: width('top'), right: width('right'), bottom: width('bottom'), left: width('left') };
}

/** Moves an absolutely placed node to a place of the app's visible area, wherever its layer lies. */
function moveTo(node: HTMLElement, { top, left }: { top: number; left: number }): void {
  const layer = node.offsetParent ?? appContainer();
  const corner = findElemPos(layer);
  node.style.top = `${top - corner.top - layer.clientTop + layer.scrollTop}px`;
  node.style.left = `${left - corner.left - layer.clientLeft + layer.scrollLeft}px`;
}
