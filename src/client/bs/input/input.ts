import type { BSInput as Properties } from '../../../shared/widgets/bs/forms.ts';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import { Input } from '../../base/input/input.ts';
import type { Element, PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { isMasked } from '../../runtime/element/masking.ts';
import { later, owned } from '../../runtime/element/owned.ts';
import { setClasses, type AutomationOptions } from '../../runtime/element/properties.ts';
import { hide, show } from '../../runtime/element/visibility.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { takeFields } from '../../ui/class-words.ts';
import { shownDate } from '../../ui/dates.ts';
import { above, isWidget } from '../../ui/is-widget.ts';
import { libraryOptions } from '../../ui/library-options.ts';
import { make } from '../../ui/make.ts';
import { changeOf, eventOf } from '../../ui/report.ts';
import { reportFault } from '../../runtime/element/report-fault.ts';
import { BSHelper, kitId, withHints } from '../helper.ts';
import { isDateType } from './date-text.ts';
import { isInsideLabel, markupOf, type Layer, type Looks, type Markup } from './markup.ts';
import { Picker } from './picker.ts';

const looks: (keyof Properties)[] = [
  'className',
  'xs',
  'sm',
  'md',
  'lg',
  'formGroup',
  'feedback',
  'label',
  'helpText',
  'inline',
  'height',
  'state',
];

/** A field with the kit's markup around it: its label, its columns, its state and a text that helps. */
export class BSInput extends Input {
  declare className?: string;
  declare type?: string;
  declare disabled?: boolean;
  declare state?: string;
  declare label?: string;
  declare helpText?: string;
  /** The nodes around the field, the outermost first. */
  declare layers?: { kind: Layer['kind']; node: HTMLElement }[];
  /** The label: a node of its own, or the text in the label that holds the field. */
  declare labelNode?: HTMLLabelElement;
  declare labelText?: Text;
  declare helpNode?: HTMLElement;
  declare iconNode?: HTMLElement;
  declare customSpan?: HTMLElement;
  /** What stands right after the field. */
  declare beside?: (HTMLElement | Text)[];
  declare picker?: Picker;
  declare endPicker?: () => void;
  /** Puts the field into other nodes when the user has left it. */
  declare onLeave?: () => void;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    if (Client.mainFrame.isEditing()) this.onPageId();
    this.placeTexts();
  }
  override onPageId(): void {
    this.domObj.id = kitId(this.id);
    if (this.labelNode) this.labelNode.htmlFor = this.domObj.id;
  }
  override getRootObject(): HTMLElement {
    return this.layers?.[0]?.node ?? this.domObj;
  }

  override updateElement(set: PropertySet): void {
    this.purgeMyProp(set);
    BSHelper.updateElement(set, this);
    takeFields(this, set, looks);
    // The base takes these, too.
    for (const name of ['type', 'disabled']) if (name in set) Reflect.set(this, name, set[name]);
    const { domObj, type } = this;
    if (this.getDOMObjectType(type) !== 'input') this.endPicker?.(); // another node takes the field's place
    if (set['datePicker'] && !this.picker && domObj instanceof HTMLInputElement) {
      // The field may show a date already, which would pass for the user's.
      if (domObj.value && !isMasked(this, 'value')) set['value'] ??= domObj.value;
      const picker = (this.picker = new Picker(domObj, type, (event) => this.onPick(event)));
      this.endPicker = owned(this, () => {
        picker.end();
        delete this.picker;
      });
    }
    delete set['datePicker'];
    if (this.picker) this.updatePicker(this.picker, set);
    else if ('value' in set) set['value'] = shownDate(set['value'], type);
    delete set['pickerOptions'];
    this.createDom();
    withHints(this, () => super.updateElement(set));
    this.followVisibility();
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    const group = this.groupAround();
    if (firstLevel && group) showState(group.getRootObject(), '');
    if (firstLevel) for (const node of [this.labelNode, this.helpNode]) node?.remove();
    super.close(firstLevel, triggerAnimation);
  }

  // ---- The markup around the field ----

  /** The text stands in a label that holds the field, too. */
  insideLabel(): boolean {
    return isInsideLabel(this.type);
  }
  needWrapper(): boolean {
    return this.markup().layers.some(({ kind }) => kind === 'wrapper');
  }
  needSize(): boolean {
    return this.markup().layers.some(({ kind }) => kind === 'size');
  }
  /** Labels stand beside their fields in the form around this one. */
  hForm(): boolean {
    const form = above(this, 'BSForm') as { horizontal?: boolean } | undefined;
    return Boolean(form?.horizontal);
  }
  /** The group of fields that it stands in. */
  private groupAround(): (Element & { type?: string }) | undefined {
    return isWidget(this.parent, 'BSGroup') ? (this.parent as Element) : undefined;
  }
  private markup(): Markup {
    return markupOf(this as unknown as Partial<Looks>, {
      isHorizontal: this.hForm(),
      isGrouped: this.groupAround() !== undefined,
      hasError: Boolean(this.errorMessage),
    });
  }

  /** Brings the markup in line with the widget's properties. An error goes over its state and its help text. */
  createDom(): void {
    const markup = this.markup();
    const { type, label, errorMessage, helpText } = this;
    this.nest(markup.layers);
    this.beside = [];
    if (this.insideLabel()) {
      this.customSpan ??= make('span');
      this.customSpan.className = `custom-${type}`;
      this.beside.push(this.customSpan);
    } else this.customSpan?.remove();
    if ((this as Partial<Looks>).feedback) {
      this.iconNode ??= make('span');
      this.iconNode.ariaHidden = 'true';
      this.beside.push(this.iconNode);
    } else this.iconNode?.remove();
    if (this.insideLabel()) {
      this.labelText ??= new Text();
      this.labelText.data = label ?? '';
      this.beside.push(this.labelText);
      this.labelNode?.remove();
    } else {
      this.labelText?.remove();
      if (label) this.labelNode ??= make('label');
      if (this.labelNode) this.labelNode.textContent = label ?? ''; // an empty one keeps its columns
    }
    const help = errorMessage || helpText;
    if (help) (this.helpNode ??= make('p', 'help-block')).textContent = help;
    else this.helpNode?.remove();
    this.updateClasses(markup);
    this.placeTexts();
  }

  updateClasses(markup = this.markup()): void {
    const { layers = [], labelNode, iconNode, foreignClasses = [], className } = this;
    for (const { kind, node } of layers) {
      const layer = markup.layers.find((one) => one.kind === kind);
      setClasses({ domObj: node, foreignClasses }, layer?.classes ?? '');
    }
    setClasses(this, `${markup.field} ${className || ''}`.trim());
    if (iconNode) iconNode.className = markup.icon;
    if (labelNode) {
      labelNode.htmlFor = kitId(this.id);
      labelNode.className = markup.label;
    }
    const group = this.groupAround();
    if (group) showState(group.getRootObject(), markup.group);
  }

  /** Puts the field into the nodes that belong around it. The user may be typing in it. */
  private nest(layers: Layer[]): void {
    const { layers: old = [], domObj } = this;
    if (layers.map(({ kind }) => kind).join() === old.map(({ kind }) => kind).join()) return;
    const before = this.getRootObject();
    if (document.activeElement === domObj && !canMove(domObj.parentNode!)) {
      // The user would lose his place in the text, and what he types next.
      this.onLeave ??= () => void later(this, 0, () => this.createDom());
      domObj.addEventListener('blur', this.onLeave, { once: true });
      return;
    }
    const isHidden = this.visible === false;
    this.picker?.hide(); // the calendar stands beside the field
    if (isHidden) show(this);
    const nodes = layers.map(({ kind }) => ({ kind, node: make(kind === 'label' ? 'label' : 'div') }));
    for (const [place, { node }] of nodes.entries()) nodes[place - 1]?.node.append(node);
    const outermost = nodes[0]?.node ?? domObj;
    if (before.parentNode && before !== outermost) move(before.parentNode, outermost, before);
    if (nodes.length) move(nodes.at(-1)!.node, domObj);
    if (before !== domObj) before.remove();
    this.layers = nodes;
    for (const name of this.foreignClasses ?? []) {
      if (!before.classList.contains(name)) continue;
      before.classList.remove(name);
      outermost.classList.add(name);
    }
    if (isHidden) hide(this);
    // An empty select would show its first option on iPhones.
    if (domObj instanceof HTMLSelectElement && domObj.value === '') domObj.value = '';
  }

  /** The label and the help text stand in the outermost node, or beside it, or beside the group that holds the field. */
  private placeTexts(): void {
    let at: ChildNode = this.domObj;
    for (const node of this.beside ?? []) {
      if (at.nextSibling !== node) at.after(node);
      at = node;
    }
    const root = this.getRootObject();
    const group = this.groupAround();
    const isPart = group?.type === 'input';
    const beside = isPart ? group.domObj : root;
    const label = this.insideLabel() ? undefined : this.labelNode;
    const isBlock = this.layers?.[0]?.kind === 'group';
    delete this.labelObj;
    delete this.helpObj;
    if (label && isBlock && !isPart) {
      if (root.firstChild !== label) root.prepend(label);
    } else if (label && beside.parentNode) {
      if (beside.previousSibling !== label) beside.before(label);
      if (!isPart) this.labelObj = label; // what comes before the field comes before this
    }
    const help = this.errorMessage || this.helpText ? this.helpNode : undefined;
    if (!help) return;
    if (this.layers?.length && !isPart) {
      if (root.lastChild !== help) root.append(help);
    } else if (beside.parentNode) {
      if (beside.nextSibling !== help) beside.after(help);
      if (!isPart) this.helpObj = help;
    }
  }

  private followVisibility(): void {
    const root = this.getRootObject();
    const display = this.visible === false ? 'none' : '';
    for (const node of [this.labelNode, this.helpNode]) {
      if (node && !root.contains(node)) node.style.display = display;
    }
  }

  // ---- Errors ----

  /** An error shows as the kit's state, with its text in place of the help text. */
  override setError(message = '', fromServer?: boolean): void {
    super.setError(message, fromServer);
    this.domObj.classList.remove('element-invalid');
    this.createDom();
  }

  // ---- Dates ----

  private updatePicker(picker: Picker, set: PropertySet): void {
    if (isDateType(set['type'])) {
      picker.setType(set['type']);
      set['type'] = 'text';
    }
    try {
      if (set['pickerOptions']) picker.setOptions(libraryOptions(set['pickerOptions']));
    } catch (error) {
      reportFault(this, String(error));
    }
    if (!('value' in set)) return;
    if ('ds' in set) this.ds = Boolean(set['ds']); // it says how to show the value
    picker.setDate(set['value'], isMasked(this, 'value') ? (text) => this.maskString(text) : undefined);
    delete set['value'];
  }

  private onPick(event: Event): void {
    this.setError('', true);
    const events = this.changeValueEvent();
    Client.mainFrame.sendEvents([...events, eventOf(this, 'onChange', this.saveEvent(event))]);
  }

  override changeValueEvent(): UiEvent[] {
    if (!this.picker) return super.changeValueEvent();
    const { validationMessage } = this.domObj as HTMLInputElement;
    this.value = this.picker.value;
    return [changeOf(this, 'errorText', validationMessage), changeOf(this, 'value', this.value)];
  }
  /** With a picker, only a whole date counts: the picker tells it. */
  override onFieldChange(event?: Event): void {
    if (!this.picker) super.onFieldChange(event);
    else if (!event) this.domObj.dispatchEvent(new Event('change'));
  }
  override onFieldInput(event?: Event): void {
    if (!this.picker) super.onFieldInput(event);
  }

  /** A date is entered as a whole. */
  override setProperty(options: AutomationOptions): void {
    if (!this.picker || options.propName !== 'value') {
      super.setProperty(options);
      return;
    }
    (this.domObj as HTMLInputElement).value = String(options.propValue ?? '');
    this.domObj.dispatchEvent(new Event('change'));
  }

  showPicker(): void {
    if (!this.picker) throw new Error(`The field ${this.id} has no picker`);
    this.picker.show();
  }
}
publish({ BSInput });

/** Newer browsers move a node within the page without taking it out: it keeps the focus. */
interface Mover extends Node {
  moveBefore(node: Node, before: Node | null): void;
}
const canMove = (parent: Node): parent is Mover => 'moveBefore' in parent;

function move(parent: Node, node: Node, before: Node | null = null): void {
  if (node.isConnected && parent.isConnected && canMove(parent)) parent.moveBefore(node, before);
  else parent.insertBefore(node, before);
}

/** Shows the state of a field on the group that holds it. */
function showState({ classList }: HTMLElement, words: string): void {
  for (const name of ['has-success', 'has-warning', 'has-error', 'has-feedback']) {
    classList.toggle(name, words.split(' ').includes(name));
  }
}
