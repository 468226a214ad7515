import type * as Properties from '../../shared/widgets/bs/content.ts';
import type { Insertion } from '../../shared/wire/element-config.ts';
import type { Parent, PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { takeFields, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { reachClicks, unreach } from '../ui/reach.ts';
import { Box } from './box.ts';
import { BSGroup } from './group.ts';
import { applyLook, kitId, naming, styled } from './helper.ts';
import { fold } from './kit.ts';
import { leaveToKit, wrap } from './nodes.ts';
import type { Place } from './place.ts';

const panel: Look<Properties.BSPanel, Place> = {
  styling: ['type'],
  words: ['panel', ({ type }) => `panel-${type || 'default'}`],
};

/** A box with a heading, under which its body can fold. */
export class BSPanel extends Box {
  declare collapsible?: boolean;
  declare collapsed?: boolean;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    this.updateCollapsible();
  }
  override onPageId(): void {
    this.updateCollapsible();
  }
  override updateElement(set: PropertySet): void {
    applyLook(this, set, panel);
    const folds = takeFields(this, set, ['collapsed']);
    const changes = takeFields(this, set, ['collapsible']);
    if (changes) this.updateCollapsible();
    if (folds) this.updateCollapsed();
    super.updateElement(set);
  }
  override insertBefore(content: Insertion): Parent | undefined {
    const child = super.insertBefore(content);
    this.updateCollapsible();
    return child;
  }

  /** The first section of one of these types. */
  private section(...types: (string | undefined)[]): BSPanelSection | undefined {
    return this.elements?.find(
      (child): child is BSPanelSection => child instanceof BSPanelSection && types.includes(child.type),
    );
  }

  /** Lets a press on the heading fold the body, or no longer. */
  updateCollapsible(): void {
    const toggle = this.section('heading', 'footer')?.domObj;
    const body = this.section('body');
    if (!toggle || !body) return;
    if (!this.collapsible) {
      for (const name of ['data-toggle', 'data-target', 'data-parent', 'aria-expanded'])
        toggle.removeAttribute(name);
      toggle.classList.remove('collapsed');
      // The screen may listen to it itself.
      if (!toggle.onclick) unreach(toggle);
      if (body.foldObj) body.foldObj.className = ''; // it shows the body, which nobody could open any more
      return;
    }
    const area = (body.foldObj ??= wrap(body, make('div')));
    area.className ||= `panel-collapse collapse${this.collapsed ? '' : ' in'}`;
    area.id = Client.mainFrame.isEditing() ? kitId(this.id) : `pc_${this.id}`;
    if (!toggle.hasAttribute('aria-expanded')) {
      const isOpen = area.classList.contains('in');
      toggle.setAttribute('aria-expanded', String(isOpen)); // from now on the kit tells it
      toggle.classList.toggle('collapsed', !isOpen);
    }
    reachClicks(toggle, ['onClick']);
    toggle.dataset['toggle'] = 'collapse';
    toggle.dataset['target'] = naming(area.id);
    const group = this.groupAbove();
    if (group) toggle.dataset['parent'] = naming(kitId(group.id));
  }

  /** Of the panels in a group only one is open. */
  private groupAbove(): BSGroup | undefined {
    for (let at: Parent | undefined = this.parent; at; at = at.parent) {
      if (at instanceof BSGroup && at.type === 'panel') return at;
    }
    return undefined;
  }

  updateCollapsed(): void {
    const body = this.section('body')?.foldObj;
    const parent = this.section('heading', 'footer')?.domObj.dataset['parent'];
    if (body && this.collapsible) fold(body, !this.collapsed, parent);
  }
}

const section: Look<Properties.BSPanelSection, Place> = {
  styling: ['type'],
  words: [({ type }) => `panel-${type || 'body'}`],
};

/** The heading, the body or the footer of a panel. */
export class BSPanelSection extends styled(Box, section) {
  declare type?: Properties.BSPanelSection['type'];
  /** Around a body that folds. */
  declare foldObj?: HTMLElement;

  override getRootObject(): HTMLElement {
    return this.foldObj ?? this.domObj;
  }
  override build(definition: WidgetDefinition): void {
    this.foreignClasses = ['collapsed']; // the kit tells by it that the body is folded
    super.build(definition);
    leaveToKit(this.domObj);
  }
  /** A press on a heading that folds the body has to reach the kit, too. */
  override preventClickPolicy(): string {
    return this.domObj.dataset['toggle'] ? 'prevent' : '';
  }
}
publish({ BSPanel, BSPanelSection });
