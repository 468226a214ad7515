/*
 * Keeps a page and its button in the bar in step. The page exists first; joinTabs later ties it to
 * its tabs and makes the button, and until then updateLink and refresh return without doing
 * anything. Afterwards an update rewrites the button from the stored fields, and refresh decides
 * from the tabs' shown page and the page's own visibility what is displayed.
 */
import type { IonTab as Properties } from '../../../shared/widgets/ion/tabs.ts';
import type { PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { Container } from '../../base/container/container.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { actAsButton } from '../../ui/reach.ts';
import { eventOf } from '../../ui/report.ts';
import { besideStates } from '../field/states.ts';
import { getIconClass } from '../icons.ts';
import { joined, kept } from '../kept.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import type { IonTabs } from './tabs.ts';

/**
 * Of the classes named for className, refresh toggles show-tab and a swipe adds complete-swipe, so
 * neither comes from the given names.
 */
const properties: PropertyTable<IonTab, Properties> = {
  ...kept('title', 'badge', 'badgecolor', 'disabled'),
  /** "*" stands for the icon that is there, and has the page shown or hidden anew. */
  icon(tab, icon) {
    if (icon === '*') tab.refresh();
    else tab.icon = icon;
  },
  visible(tab, visible) {
    // Stored first because refresh reads it. Before the page has joined its tabs the value is only
    // kept, and joinTabs applies it to the button.
    tab.visible = visible;
    tab.refresh();
  },
  className: besideStates('show-tab', 'complete-swipe'),
};

/** A page of tabs, with its button in their bar. */
export class IonTab extends Container {
  /** The widget that shows this page; with it comes the button. */
  declare tabs?: IonTabs;
  declare linkObj: HTMLElement;
  declare titleObj: HTMLElement;
  declare iconObj: HTMLElement;
  declare badgeObj: HTMLElement;
  declare title?: string | undefined;
  declare icon?: string | undefined;
  declare badge?: string | number | undefined;
  declare badgecolor?: string | undefined;
  declare disabled?: boolean | undefined;
  /**
   * Can be true for a page that does not show: one that is only a button is selected while another
   * page stays in view.
   */
  declare selected?: boolean;
  declare sendOnClick?: boolean;

  override build(definition: WidgetDefinition): void {
    const node = make('ion-tab');
    node.setAttribute('role', 'tabpanel');
    this.create(node, definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
    this.updateLink();
  }
  override attachEvents(names?: string[]): void {
    this.sendOnClick ||= takeEvent(names, 'onClick');
    super.attachEvents(names);
  }
  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    // The button stands in the bar and not inside the page's node, so it has to be removed
    // separately. A page that never joined has none.
    this.linkObj?.remove();
    super.close(firstLevel, triggerAnimation);
  }
  sendClick(event: Event): void {
    if (!this.sendOnClick) return;
    Client.mainFrame.sendEvents([eventOf(this, 'onClick', this.saveEvent(event))]);
  }

  /** Gives the page its place among others, and makes its button. */
  joinTabs(tabs: IonTabs): void {
    // Must be set before updateLink, which does nothing without it.
    this.tabs = tabs;
    this.titleObj = make('span', 'tab-button-text');
    this.iconObj = make('ion-icon');
    this.badgeObj = make('ion-badge');
    // For these two layouts the title comes before the icon; the badge is last in either case.
    const isBehind = tabs.linkLayout === 'icon-bottom' || tabs.linkLayout === 'icon-right';
    const parts = isBehind ? [this.titleObj, this.iconObj] : [this.iconObj, this.titleObj];
    this.linkObj = make('a', '', ...parts, this.badgeObj);
    this.linkObj.setAttribute('for', this.id);
    actAsButton(this.linkObj);
    // Comes after actAsButton, so that "tab" is the role that stays.
    this.linkObj.setAttribute('role', 'tab');
    this.linkObj.style.display = this.visible === false ? 'none' : '';
    this.updateLink();
  }

  updateLink(): void {
    const { tabs, linkObj, title = '', icon, badgecolor, disabled, selected } = this;
    if (!tabs) return;
    const { linkLayout: layout } = tabs;
    // Turned into text before it is tested, so a badge of 0 shows as "0", while an empty or unset
    // one gets no has-badge.
    const badge = String(this.badge ?? '');
    this.titleObj.textContent = title;
    // On ios an unselected "home" becomes "home-outline"; the selected page has the plain icon. A
    // page without an icon gets no suffix.
    const isOutlined = icon && Ion.platform === 'ios' && !selected;
    this.iconObj.className = `tab-button-icon ${getIconClass(isOutlined ? `${icon}-outline` : icon)}`;
    this.badgeObj.textContent = badge;
    this.badgeObj.className = `tab-badge badge-${badgecolor || 'danger'}`;
    // Written as a whole, so classes of an earlier state don't linger. With icon-hide the result
    // has has-title-only and has-title, with title-hide has-icon and has-icon-only.
    linkObj.className = joined(
      'tab-button',
      layout === 'icon-hide' ? 'has-title-only' : 'has-icon',
      layout === 'title-hide' ? 'has-icon-only' : 'has-title',
      badge && 'has-badge',
      disabled && 'tab-disabled',
      'disable-hover',
    );
    linkObj.tabIndex = disabled ? -1 : 0;
    linkObj.ariaDisabled = String(Boolean(disabled));
    // A hidden title is still needed as a name for screen readers; otherwise null removes the
    // attribute and the text itself names the button.
    linkObj.ariaLabel = layout === 'title-hide' ? title : null;
    this.domObj.ariaLabel = title;
  }

  /** Shows or hides the page and its button, as the tabs and the screen want it. */
  refresh(): void {
    const { tabs, linkObj, domObj, visible } = this;
    if (!tabs) return;
    // Read before the style is changed below. A fresh page has no display of its own and so counts
    // as shown.
    const wasShown = domObj.style.display !== 'none';
    const isShown = tabs.shownPage === this && visible !== false;
    linkObj.style.display = visible === false ? 'none' : '';
    linkObj.setAttribute('aria-selected', String(Boolean(this.selected)));
    domObj.style.display = isShown ? '' : 'none';
    domObj.classList.toggle('show-tab', isShown);
    // The selection may have changed since the last time, and on ios the icon depends on it.
    this.updateLink();
    // Told only on a real change and after the style is set, so repeated calls stay silent.
    if (isShown !== wasShown) this.visibilityChanged(isShown);
  }
}
publish({ IonTab });
