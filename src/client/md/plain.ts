/*
 * Makes widget classes from a base class and a look, so that a widget with nothing but class words
 * needs no code of its own. `styled` puts the look and the upgrade around the base's `build` and
 * `updateElement`; `box` and `iconIn` build on it, and the boxes are published at the end.
 */
import type { MDCommon } from '../../shared/widgets/md/common.ts';
import type { MDCell } from '../../shared/widgets/md/layout.ts';
import { Container } from '../base/container/container.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { ending, when, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { reachClicks } from '../ui/reach.ts';
import { applyLook, upgraded } from './helper.ts';
import type { Place } from './place.ts';

/**
 * A class with the looks of the family, in a page node of that kind; without one it is as its base makes it. Widgets that do
 * more derive from it.
 */
export function styled<B extends typeof Element, P extends MDCommon>(
  base: B,
  look: Look<P, Place>,
  tag?: string,
): B {
  class Styled extends (base as typeof Element) {
    override build(definition: WidgetDefinition): void {
      // With a tag, the base's own `build` does not run: whatever it does beyond `create` is left
      // out.
      if (tag) this.create(make(tag), definition);
      else super.build(definition);
      upgraded(this);
    }
    override updateElement(set: PropertySet): void {
      applyLook(this, set, look);
      super.updateElement(set);
    }
  }
  // Gives callers the type of their own base back, which the cast to `typeof Element` had
  // narrowed.
  return Styled as unknown as B;
}

export const box = <P extends MDCommon>(look: Look<P, Place>, tag?: string): typeof Container =>
  styled(Container, look, tag);

/** A widget that is nothing but an icon. */
export function iconIn<P extends MDCommon>(tag: string, look: Look<P, Place>): typeof Element {
  return class extends styled(Element, look, tag) {
    override updateElement(set: PropertySet): void {
      // Read before the base gets the set, so the text does not depend on what happens to it
      // there.
      const { icon } = set;
      super.updateElement(set);
      // An update that does not mention the icon keeps the text; null empties it.
      if (icon !== undefined) this.domObj.textContent = String(icon ?? '');
    }
    override attachEvents(names?: string[]): void {
      super.attachEvents(names);
      reachClicks(this.domObj, names);
    }
  };
}

/**
 * Each property that a word reads is named in `styling` as well. A count of 0 is falsy and adds no
 * word: `cols` 0 with `phoneCols` 4 gives `mdl-cell mdl-cell--4-col-phone`.
 */
const cell: Look<MDCell, Place> = {
  styling: [
    'cols',
    'desktopCols',
    'tabletCols',
    'phoneCols',
    'hideDesktop',
    'hideTablet',
    'hidePhone',
    'verticalAlign',
  ],
  words: [
    'mdl-cell',
    ({ cols }) => cols && `mdl-cell--${cols}-col`,
    ({ desktopCols }) => desktopCols && `mdl-cell--${desktopCols}-col-desktop`,
    ({ tabletCols }) => tabletCols && `mdl-cell--${tabletCols}-col-tablet`,
    ({ phoneCols }) => phoneCols && `mdl-cell--${phoneCols}-col-phone`,
    when('hideDesktop', 'mdl-cell--hide-desktop'),
    when('hideTablet', 'mdl-cell--hide-tablet'),
    when('hidePhone', 'mdl-cell--hide-phone'),
    ending('mdl-cell--', 'verticalAlign'),
  ],
};

// Widgets that are nothing but a box.
publish({
  MDCard: box({ words: ['mdl-card'] }),
  MDCell: box(cell),
  MDNavigation: box({ words: ['mdl-navigation'] }, 'nav'),
  MDTabBar: box({ words: ['mdl-tabs__tab-bar'] }),
});
