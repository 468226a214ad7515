/*
 * A text and an icon are defined here, both without child widgets and both passing their click
 * names through reachClicks before the inherited attachEvents. The text can change its tag while
 * it lives, and its classes depend on the place it stands in as well as on its own properties.
 */
import type * as Properties from '../../shared/widgets/bs/content.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import type { Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { reachClicks } from '../ui/reach.ts';
import { retag } from '../ui/retag.ts';
import { applyLook, styled, withHints } from './helper.ts';
import { side, type Place } from './place.ts';

const isHeading = (tag?: string): boolean => tag?.startsWith('h') === true;

/**
 * The same text is dressed by its surroundings: in a list item an h4 gets
 * "list-group-item-heading" and a span "list-group-item-text".
 */
const text: Look<Properties.BSText, Place> = {
  styling: ['txtStyle'],
  words: [
    (_, { inBar }) => inBar && 'navbar-text',
    ({ tag }, { inListItem }) => inListItem && `list-group-item-${isHeading(tag) ? 'heading' : 'text'}`,
    ({ tag }, { group }) => group === 'mediabody' && isHeading(tag) && 'media-heading',
    ({ txtStyle }) => txtStyle,
    side,
  ],
};

/** A text, or a heading, in a page node of any kind. */
export class BSText extends Element {
  declare tag?: string;

  override build(definition: WidgetDefinition): void {
    // The tag decides which node is made, so it is read before create and taken out of the
    // definition, which changes the caller's object.
    this.tag = definition['tag'] as string | undefined;
    delete definition['tag'];
    this.create(make(this.tag || 'span'), definition);
  }
  override attachEvents(names?: string[]): void {
    reachClicks(this.domObj, names);
    super.attachEvents(names);
  }
  override updateElement(set: PropertySet): void {
    this.purgeMyProp(set);
    // The test is for the key, not the value: a set that holds an empty tag turns the node back
    // into a span. It comes first so that the styles and the rest reach the new node.
    if ('tag' in set) {
      this.tag = set['tag'] as string | undefined;
      delete set['tag'];
      withHints(this, () => retag(this, this.tag || 'span'));
    }
    applyLook(this, set, text);
    super.updateElement(set);
  }
  override createChildren(): void {}
}

const icon: Look<Properties.BSIcon, Place> = {
  styling: ['icon'],
  words: [({ icon: name }) => name && iconClasses(name)],
};

/** Whoever names several classes, or one of another font, has said all. */
function iconClasses(name: string): string {
  // "star" and "glyphicon-star" both end as "glyphicon glyphicon-star", since a prefix at position
  // 0 is cut and added again. "my-glyphicon" has it further on and is returned as it is.
  if (name.includes(' ') || name.indexOf('glyphicon') > 0) return name;
  return `glyphicon glyphicon-${name.replace(/^glyphicon-/, '')}`;
}

/** A symbol of the kit's icon font. */
export class BSIcon extends styled(Element, icon) {
  override build(definition: WidgetDefinition): void {
    const node = make('span');
    node.ariaHidden = 'true';
    this.create(node, definition);
  }
  override attachEvents(names?: string[]): void {
    reachClicks(this.domObj, names);
    // A span has a tabIndex of -1 unless it is given one, so this has to look after reachClicks
    // has run.
    if (this.domObj.tabIndex === 0) this.domObj.ariaHidden = null; // what has the focus can't be hidden
    super.attachEvents(names);
  }
  override createChildren(): void {}
}
publish({ BSText, BSIcon });
