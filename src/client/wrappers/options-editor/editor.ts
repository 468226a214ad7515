import type { Element } from '../../runtime/element/element.ts';
import { Client } from '../../runtime/namespace.ts';
import { changeDesign } from '../../ui/design-tools.ts';
import { openColours } from './colour-popup.ts';
import {
  isNumeric,
  kindOf,
  titleOf,
  typedAs,
  type Options,
  type RowKind,
  type Sections,
} from './option-rows.ts';

export interface Tab {
  id: string;
  /** What stands in it. */
  content: (string | Node)[];
  className?: string;
  /** The options to list, with the library's own values; nothing leaves the list as it is. */
  catalogue(): Options | undefined;
}

/** In what the editors of two widgets differ. */
export interface Subject {
  readonly widget: Element;
  readonly product: string;
  readonly documentation: string;
  /** The blocks that hold "Set" and "Cancel". */
  readonly holders: readonly [confirm: string, cancel: string];
  readonly sections: Sections;
  /** Options that are records have a field for each member; else they are left out. */
  readonly takesRecords: boolean;
  /** Where a colour popup goes that doesn't fit below. */
  readonly otherwise: 'above' | 'top';
  tabs(): Tab[];
  firstTab(): string;
  /** The title of a tab's options before any section begins. */
  firstTitle(tab: string): string;
  /** What the designer, or before that the screen, has set. */
  valueOf(tab: string, name: string): unknown;
  keep(tab: string, name: string, value: unknown): void;
  /** Puts what was kept into the widget's options, and gives the design's properties in their order. */
  commit(): [property: string, value: unknown][];
  /** Forgets what was kept. */
  forget(): void;
  /** Undoes what has shown at once. */
  cancel(): void;
}

type Tag = keyof HTMLElementTagNameMap;

export function make<K extends Tag>(
  tag: K,
  attributes: Record<string, string>,
  ...content: (string | Node)[]
): HTMLElementTagNameMap[K] {
  const node = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) node.setAttribute(name, value);
  node.append(...content);
  return node;
}

/** Runs the code at a click beside what a layer holds. One that began inside, as a selection of text does, is none. */
export function onClickBeside(layer: HTMLElement, code: () => void): void {
  let begin: EventTarget | null = layer;
  layer.addEventListener('mousedown', ({ target }) => (begin = target));
  layer.addEventListener('click', ({ target }) => {
    if (target === layer && begin === layer) code();
  });
}

const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** A panel over the page in which a designer changes the options of a widget's library. */
export class OptionsEditor {
  readonly subject: Subject;
  readonly overlay = make('div', { id: 'widget-editor-overlay', tabindex: '-1' });
  readonly panel = make('div', { id: 'widget-editor' });
  readonly title = make('div', { id: 'widget-editor-title' });
  readonly tabbar = make('div', { id: 'widget-editor-tabbar' });
  readonly area = make('div', { id: 'widget-options-container' });
  readonly buttons = make('div', { id: 'widget-editor-buttons' });
  /** The tab whose options are shown. */
  activatedObj = '';
  private readonly life = new AbortController();
  private readonly overflow = document.documentElement.style.overflow;
  private tabs: Tab[] = [];
  private catalogue: Options = {};

  constructor(subject: Subject) {
    this.subject = subject;
    document.documentElement.style.overflow = 'hidden';
    const { overlay, panel } = this;
    Object.assign(overlay.style, { top: `${scrollY}px`, left: `${scrollX}px` });
    onClickBeside(overlay, () => this.cancel());
    // The view editor listens at the page: "Delete" in a field would take the widget out of the design.
    for (const type of ['keydown', 'contextmenu', 'dragstart']) {
      overlay.addEventListener(type, (event) => event.stopPropagation());
    }
    window.addEventListener('resize', () => this.resizeContainer(), { signal: this.life.signal });
    this.fillFrame();
    panel.append(this.title, this.tabbar, this.area, this.buttons);
    overlay.append(panel);
    this.updateTabs();
    document.body.append(overlay);
    overlay.focus();
    this.select(subject.firstTab());
    this.resizeContainer(); // now that it has a size
  }

  private fillFrame(): void {
    const { product, documentation, holders } = this.subject;
    const help = make('button', { id: 'widget-editor-help', type: 'button' }, 'i');
    help.addEventListener('click', () => window.open(documentation, `${product} documentation`, 'noopener'));
    this.title.append(`${product} Settings`, help);
    const button = (holder: string, id: string, text: string, code: () => void): HTMLElement => {
      const node = make('button', { id, type: 'button' }, text);
      node.addEventListener('click', code);
      return make('div', { id: holder }, node);
    };
    this.buttons.append(
      button(holders[1], 'cancel-button', 'Cancel', () => this.cancel()),
      button(holders[0], 'confirm-button', 'Set', () => this.confirm()),
    );
  }

  /** Gives the list of options the room that the rest leaves. */
  resizeContainer(): void {
    const { panel, title, buttons, tabbar, area } = this;
    const taken = title.offsetHeight + buttons.offsetHeight + tabbar.offsetHeight + 87;
    area.style.height = `${Math.max(panel.offsetHeight - taken, 0)}px`;
    const minWidth = panel.offsetWidth < 260 ? '85px' : '120px';
    for (const button of buttons.querySelectorAll('button')) button.style.minWidth = minWidth;
  }

  // ---- Tabs ----

  /** Shows the tabs that there are now. Those that stay keep their nodes, and so the focus. */
  updateTabs(): void {
    this.tabs = this.subject.tabs();
    const known = new Map([...this.tabbar.children].map((node) => [node.id, node]));
    this.tabbar.replaceChildren(...this.tabs.map((tab) => known.get(tab.id) ?? this.realizeTabBarLabel(tab)));
    this.selectTab(this.activatedObj);
    this.resizeContainer();
  }

  private realizeTabBarLabel({ id, content, className = '' }: Tab): HTMLElement {
    const node = make(
      'div',
      { id, class: `widget-editor-tab ${className}`.trim(), tabindex: '0' },
      ...content,
    );
    const choose = ({ target }: Event): void => {
      if (!(target as HTMLElement).closest('select')) this.select(id);
    };
    node.addEventListener('click', choose);
    node.addEventListener('keydown', (event) => event.key === 'Enter' && choose(event));
    return node;
  }

  selectTab(id: string): void {
    for (const tab of this.tabbar.children as Iterable<HTMLElement>) {
      tab.style.backgroundColor = tab.id === id ? '#FFFFFF' : 'whitesmoke';
    }
  }

  select(id: string): void {
    this.selectTab(id);
    this.realizeOptions(this.tabs.find((tab) => tab.id === id)?.catalogue(), id);
  }

  // ---- Options ----

  realizeOptions(catalogue: Options | undefined, tab: string): void {
    if (!catalogue) return;
    const { area, subject } = this;
    this.activatedObj = tab;
    this.catalogue = catalogue;
    area.replaceChildren();
    let next = subject.firstTitle(tab);
    let current = '';
    for (const name of Object.keys(catalogue)) {
      next = titleOf(name, subject.sections) ?? next;
      const value = this.current(name);
      const kind = kindOf(name, value, subject.takesRecords);
      if (!kind) continue;
      if (next !== current) {
        const more = current ? ' widget-next-section-groupHeader' : '';
        area.append(make('div', { class: `widget-section-groupHeader${more}` }, capital(next)));
        current = next;
      }
      const label = make('label', { class: 'widget-property-label', for: name }, name);
      area.append(
        make('div', { class: 'widget-property-container' }, label, ...this.valueEditor(kind, name, value)),
      );
    }
  }

  private current(name: string): unknown {
    return this.subject.valueOf(this.activatedObj, name) ?? this.catalogue[name];
  }

  private valueEditor(kind: RowKind, name: string, value: unknown): HTMLElement[] {
    const text = String(value ?? '');
    const save = (event: Event): void => this.saveTemporaryDataOption(event);
    if (kind === 'colour') return this.colourEditor(name, text);
    if (kind === 'record') return [this.recordEditor(name, value as Options)];
    if (kind === 'check') {
      const box = make('input', { id: name, type: 'checkbox', class: 'widget-input-field widget-checkbox' });
      box.checked = value === true;
      box.addEventListener('change', save);
      return [box];
    }
    const isLines = kind === 'lines';
    const field = make(isLines ? 'textarea' : 'input', { id: name, class: 'widget-input-field widget-text' });
    field.value = text;
    if (!isLines) field.style.textAlign = isNumeric(text) ? 'right' : 'left';
    field.addEventListener('input', save);
    return [field];
  }

  private colourEditor(name: string, text: string): HTMLElement[] {
    const swatch = make('button', {
      id: `${name}-color`,
      type: 'button',
      class: 'widget-color-label',
      title: name,
    });
    const field = make('input', { id: `${name}-textcolor`, class: 'widget-property-textvalue' });
    field.value = text;
    swatch.style.backgroundColor = text;
    field.addEventListener('input', (event) => {
      swatch.style.backgroundColor = field.value;
      this.saveTemporaryDataOption(event);
    });
    swatch.addEventListener('click', () =>
      openColours(this.overlay, swatch, field, this.subject.otherwise, () => this.keep(name, field.value)),
    );
    return [swatch, field];
  }

  private recordEditor(name: string, value: Options): HTMLElement {
    const holder = make('div', { id: `${name}-container`, class: 'widget-record' });
    for (const [member, own] of Object.entries(value)) {
      const id = `${name}-${member}`;
      const field = make('input', { id: `${id}-textvalueFromObj`, class: 'widget-record-field' });
      field.value = String(own ?? '');
      field.addEventListener('input', (event) => this.saveTemporaryDataOption(event));
      holder.append(make('span', { id }, member), field);
    }
    return holder;
  }

  /** Keeps what was typed or ticked, apart from the widget's own options. */
  saveTemporaryDataOption({ target }: Event): void {
    const field = target as HTMLInputElement;
    const [name] = field.id.split('-') as [string];
    if (field.id.endsWith('-textvalueFromObj')) {
      const record = this.current(name) as Options;
      const member = field.id.slice(name.length + 1, -'-textvalueFromObj'.length);
      this.keep(name, { ...record, [member]: typedAs(field.value, record[member]) });
    } else if (field.type === 'checkbox') this.keep(name, field.checked);
    else this.keep(name, typedAs(field.value, this.catalogue[name]));
  }

  private keep(name: string, value: unknown): void {
    this.subject.keep(this.activatedObj, name, value);
    this.updateTabs();
  }

  // ---- The end ----

  confirm(): void {
    const { subject } = this;
    const properties = subject.commit();
    subject.forget();
    if (!Client.mainFrame.isEditing()) return;
    for (const [property, value] of properties) changeDesign(subject.widget.id, property, value);
    this.close();
  }

  cancel(): void {
    this.subject.forget();
    this.subject.cancel();
    this.close();
  }

  close(): void {
    this.life.abort();
    this.overlay.remove();
    document.documentElement.style.overflow = this.overflow;
  }
}
