/*
 * Builds a set of panels and ties each one to the tab at the same place in the bar. The panels are
 * connected only after the whole set is built, since each looks for the bar among the elements of
 * the MDTab above it. Later changes of a panel's id reach its node and its tab through namePanel.
 */
import type * as Properties from '../../shared/widgets/md/tabs.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import type { Look } from '../ui/class-words.ts';
import { above, isWidget } from '../ui/is-widget.ts';
import { upgradeInside } from './kit.ts';
import type { Place } from './place.ts';
import { box } from './plain.ts';
import { link, namePanel, type Panel } from './tab-links.ts';

/** Panels of which one shows, and the bar that chooses it. */
export class MDTab extends box({ words: ['mdl-tabs mdl-js-tabs'] }) {
  declare ripple?: boolean;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    if (this.ripple) upgradeInside(this.domObj);
    for (const child of this.elements ?? []) if (child instanceof MDTabPanel) child.connect();
  }
}

/**
 * The default setting counts only while a panel is new; changing it later does not make the panel
 * the active one.
 */
const panel: Look<Properties.MDTabPanel, Place> = {
  styling: ['default'],
  words: ['mdl-tabs__panel', ({ default: shown }, { isNew }) => isNew && shown && 'is-active'],
};

export class MDTabPanel extends box(panel) implements Panel {
  declare tab?: NonNullable<Panel['tab']>;

  override updateElement(set: PropertySet): void {
    super.updateElement(set);
    // Runs after the base has taken the set, as namePanel reads the panel's id.
    if ('id' in set) namePanel(this);
  }
  override onPageId(isEditing: boolean): void {
    namePanel(this, isEditing);
  }

  /** Links the panel to the tab at the same place. */
  connect(): void {
    // Without a bar, link() finds no tab and the panel stays unlinked.
    const bar = above(this, 'MDTab')?.elements?.find((child) => isWidget(child, 'MDTabBar'));
    link(this, (child) => child instanceof MDTabPanel, bar);
  }
}
publish({ MDTab, MDTabPanel });
