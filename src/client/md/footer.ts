/*
 * Makes the page's footer with its sections, link lists, links and buttons. The footer's type is
 * the shared piece: the parts inside read it from the place they stand in and build their class
 * names from it, so a part needs no word of its own about the kind of footer.
 */
import type * as Properties from '../../shared/widgets/md/footer.ts';
import { Element, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import type { Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { reachLink } from '../ui/reach.ts';
import { upgraded } from './helper.ts';
import type { Place } from './place.ts';
import { box, iconIn } from './plain.ts';

const footer: Look<Properties.MDFooter, Place> = {
  styling: ['type'],
  words: [({ type }) => `mdl-${type}-footer`],
};

/** The page's end. What stands in it takes its classes from the footer's type. */
export class MDFooter extends box(footer, 'footer') {
  declare type: Properties.MDFooter['type'];

  override build(definition: WidgetDefinition): void {
    // Set before the inherited build, which makes the classes; without a type they would read
    // mdl-undefined-footer.
    definition['type'] ||= 'mini';
    super.build(definition);
  }
}

/**
 * In a 'mini' footer the type 'left' gives mdl-mini-footer__left-section; without a type there is
 * no class.
 */
const section: Look<Properties.MDFooterSection, Place> = {
  styling: ['type'],
  words: [({ type }, { footer: kind }) => type && `mdl-${kind}-footer__${type}-section`],
};

const links: Look<Properties.MDFooterLinkList, Place> = {
  words: [(_, { footer: kind }) => `mdl-${kind}-footer__link-list`],
};

/** A link in a list. All that a screen says of it is about the link itself. */
export class MDFooterLink extends Element {
  declare itemObj: HTMLElement;

  override build(definition: WidgetDefinition): void {
    const link = make('a');
    this.itemObj = make('li', '', link);
    // The link, not the list item around it, becomes the widget's own node.
    this.create(link, definition);
    upgraded(this, this.itemObj);
  }
  /**
   * Whoever places or removes the widget has to move the list item, or an empty one would stay.
   */
  override getRootObject(): HTMLElement {
    return this.itemObj;
  }
  override attachEvents(names?: string[]): void {
    super.attachEvents(names);
    reachLink(this.domObj, names);
  }
}

const button: Look<Properties.MDFooterButton, Place> = {
  words: [(_, { footer: kind }) => `mdl-${kind}-footer__social-btn material-icons`],
};

publish({
  MDFooter,
  MDFooterSection: box(section),
  MDFooterLinkList: box(links, 'ul'),
  MDFooterLink,
  MDFooterButton: iconIn('button', button),
});
