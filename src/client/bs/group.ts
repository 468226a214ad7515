import type * as Properties from '../../shared/widgets/bs/groups.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { isMasked } from '../runtime/element/masking.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { ending, when, type Look } from '../ui/class-words.ts';
import { isWidget } from '../ui/is-widget.ts';
import { make } from '../ui/make.ts';
import { Box } from './box.ts';
import { applyLook, kitId, styled } from './helper.ts';
import type { BSModal } from './modal.ts';
import { childClasses, disable, makeLink, wrap } from './nodes.ts';
import type { Place } from './place.ts';

const kinds = new Map<string | undefined, string>([
  ['tb', 'btn-toolbar'],
  ['input', 'input-group'],
  ['list', 'list-group'],
  ['medialist', 'media-list'],
  ['mediaitem', 'media'],
  ['mediabody', 'media-body'],
  ['panel', 'panel-group'],
  ['modalheader', 'modal-header'],
  ['modalbody', 'modal-body'],
  ['modalfooter', 'modal-footer'],
]);
const kindOf = (type?: string): string => kinds.get(type) ?? 'btn-group';

const group: Look<Properties.BSGroup, Place> = {
  styling: ['type', 'vertical', 'height', 'justified'],
  words: [
    ({ type, vertical }) => `${kindOf(type)}${vertical ? '-vertical' : ''}`,
    ({ type, height }) => height && `${kindOf(type)}-${height}`,
    when('justified', 'btn-group-justified'),
  ],
};

/** Every kind of group of the kit: of buttons, fields, list items, media objects and panels, and the parts of a modal. */
export class BSGroup extends Box {
  declare type?: Properties.BSGroup['type'];
  declare justified?: boolean;
  /** Around a group that belongs to a field. */
  declare outerObj?: HTMLElement;
  /** Closes the modal whose header this is. */
  declare cross?: HTMLElement;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    if (Client.mainFrame.isEditing()) this.onPageId();
  }
  override onPageId(): void {
    this.domObj.id = kitId(this.id);
  }
  override getRootObject(): HTMLElement {
    return this.outerObj ?? this.domObj;
  }
  override updateElement(set: PropertySet): void {
    if (applyLook(this, set, group)) {
      if (this.type === 'input') this.outerObj ??= wrap(this, make('div'));
      const isSwitch = this.type === 'btn-check' || this.type === 'btn-radio';
      if (isSwitch) this.domObj.dataset['toggle'] = 'buttons';
      else delete this.domObj.dataset['toggle'];
    }
    super.updateElement(set);
    if (isWidget(this.parent, 'BSModal')) (this.parent as BSModal).updateCloseBtn();
  }
}

const addon: Look<Properties.BSAddon & { hasButton: boolean }, Place> = {
  styling: ['type'],
  words: [({ hasButton }) => (hasButton ? 'input-group-btn' : 'input-group-addon')],
};

const buttons = ['BSButton', 'BSDropDown', 'BSGroup'];

/** What stands at the side of a field. */
export class BSAddon extends styled(Box, addon) {
  /** What it was made with; that decides on its look. */
  declare hasButton: boolean;
  declare hasDropDown: boolean;

  override build(definition: WidgetDefinition): void {
    const names = childClasses(definition);
    this.hasButton = buttons.some((name) => names.includes(name));
    this.hasDropDown = names.includes('BSDDMenu');
    this.create(make('span'), definition);
  }
}

const listItem: Look<Properties.BSListItem, Place> = {
  styling: ['active', 'disabled', 'itemStyle'],
  words: [
    'list-group-item',
    when('disabled', 'disabled'),
    when('active', 'active'),
    ending('list-group-item-', 'itemStyle'),
  ],
};

export class BSListItem extends Element {
  declare disabled?: boolean;

  override build(definition: WidgetDefinition): void {
    this.create(makeLink(), definition);
  }
  override updateElement(set: PropertySet): void {
    if (applyLook(this, set, listItem)) disable(this.domObj, this.disabled);
    super.updateElement(set);
  }
}

const mediaObject: Look<Properties.BSMediaObject, Place> = {
  styling: ['halign', 'valign'],
  words: [({ halign }) => `media-${halign || 'left'}`, ending('media-', 'valign')],
};

/** The picture of a media item. */
export class BSMediaObject extends Element {
  declare imageObj: HTMLImageElement;

  override build(definition: WidgetDefinition): void {
    this.imageObj = make('img', 'media-object');
    this.imageObj.alt = '';
    this.create(make('div', '', makeLink(this.imageObj)), definition);
  }
  override updateElement(set: PropertySet): void {
    applyLook(this, set, mediaObject);
    const { src, ...rest } = set;
    super.updateElement(rest);
    if (src === undefined) return;
    this.imageObj.src = String(src ?? '');
    if (isMasked(this, 'src')) this.handleDS('src', set);
  }
  override createChildren(): void {}
}
publish({ BSGroup, BSAddon, BSListItem, BSMediaObject });
