/*
 * Defines the parts of a list mostly as tables: each look turns a few properties into the kit's
 * class names, and box or iconIn makes a widget class from it for publish. The action alone needs
 * a class of its own, as it handles presses on its link and draws an icon after each update.
 */
import type * as Properties from '../../shared/widgets/md/lists.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import type { Look } from '../ui/class-words.ts';
import { showIcon } from './helper.ts';
import type { Place } from './place.ts';
import { box, iconIn } from './plain.ts';

/**
 * With 2 or 3 rows a second class is added; another number, such as 4, leaves the plain item.
 */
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

/**
 * Without a type, or with an empty one, the class is mdl-list__item-primary-content.
 */
const content: Look<Properties.MDListContent, Place> = {
  styling: ['type'],
  words: [({ type }) => `mdl-list__item-${contentClass(type || 'primary')}`],
};

const action: Look<Properties.MDListAction, Place> = { words: ['mdl-list__item-secondary-action'] };

export class MDListAction extends box(action, 'a') {
  declare icon?: string;
  declare iconObj?: HTMLElement | undefined;

  protected override create(link: HTMLElement, definition: WidgetDefinition): void {
    link.setAttribute('href', '#');
    // The address would take the reader to the page's top. What the action holds gets its presses.
    link.addEventListener('click', (event) => {
      // Cancelling the click would also undo the tick of a checkbox inside the link. The address
      // is read at each press, so a link that has got another one is followed.
      const isOwn = !(event.target as HTMLElement).closest('label, input, button, select, textarea');
      if (isOwn && link.getAttribute('href') === '#') event.preventDefault();
    });
    super.create(link, definition);
  }
  override updateElement(set: PropertySet): void {
    super.updateElement(set);
    showIcon(this);
  }
}

/**
 * Any type but "icon" gives the avatar's class.
 */
const icon: Look<Properties.MDListIcon, Place> = {
  styling: ['type'],
  words: ['material-icons', ({ type = 'icon' }) => `mdl-list__item-${type === 'icon' ? 'icon' : 'avatar'}`],
};

publish({
  MDList: box({ words: ['mdl-list'] }, 'ul'),
  MDListItem: box(item, 'li'),
  MDListContent: box(content, 'span'),
  MDListAction,
  MDListIcon: iconIn('i', icon),
});
