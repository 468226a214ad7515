import type * as Properties from '../../shared/widgets/md/lists.ts';
import { Container } from '../base/container/container.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import type { Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { applyLook, showIcon, upgraded } from './helper.ts';
import type { Place } from './place.ts';
import { box } from './plain.ts';

const item: Look<Properties.MDListItem, Place> = {
  styling: ['rows'],
  words: [
    'mdl-list__item',
    ({ rows }) => rows === 2 && 'mdl-list__item--two-line',
    ({ rows }) => rows === 3 && 'mdl-list__item--three-line',
  ],
};

/** The kit's word for a kind of content; its others, such as "sub-title", stand for themselves. */
function contentClass(type: string): string {
  if (type === 'primary' || type === 'secondary') return `${type}-content`;
  if (type === 'info') return 'secondary-info';
  return type === 'text' ? 'text-body' : type;
}

const content: Look<Properties.MDListContent, Place> = {
  styling: ['type'],
  words: [({ type }) => `mdl-list__item-${contentClass(type || 'primary')}`],
};

const action: Look<Properties.MDListAction, Place> = { words: ['mdl-list__item-secondary-action'] };

export class MDListAction extends Container {
  declare icon?: string;
  declare iconObj?: HTMLElement | undefined;

  override build(definition: WidgetDefinition): void {
    const link = make('a');
    link.href = '#';
    this.create(link, definition);
    upgraded(this);
  }
  override updateElement(set: PropertySet): void {
    if (applyLook(this, set, action)) showIcon(this);
    super.updateElement(set);
  }
}

const icon: Look<Properties.MDListIcon, Place> = {
  styling: ['type'],
  words: ['material-icons', ({ type = 'icon' }) => `mdl-list__item-${type === 'icon' ? 'icon' : 'avatar'}`],
};

export class MDListIcon extends Element {
  declare icon?: string;

  override build(definition: WidgetDefinition): void {
    this.create(make('i'), definition);
    upgraded(this);
  }
  override updateElement(set: PropertySet): void {
    if (applyLook(this, set, icon)) this.domObj.textContent = this.icon ?? '';
    super.updateElement(set);
  }
  override createChildren(): void {}
}

publish({
  MDList: box({ words: ['mdl-list'] }, 'ul'),
  MDListItem: box(item, 'li'),
  MDListContent: box(content, 'span'),
  MDListAction,
  MDListIcon,
});
