import moment from 'moment';
import type { BSInput as Properties } from '../../../shared/widgets/bs/forms.ts';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import { Input } from '../../base/input/input.ts';
import type { Element, Parent, PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { isMasked } from '../../runtime/element/masking.ts';
import { owned } from '../../runtime/element/owned.ts';
import { setClasses } from '../../runtime/element/properties.ts';
import { hide, show } from '../../runtime/element/visibility.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { takeFields } from '../../ui/class-words.ts';
import { shownDate } from '../../ui/dates.ts';
import { isWidget } from '../../ui/is-widget.ts';
import { libraryOptions } from '../../ui/library-options.ts';
import { make } from '../../ui/make.ts';
import { changeOf, eventOf, reportFault } from '../../ui/report.ts';
import { BSHelper, kitId } from '../helper.ts';
import { isDateType, readDate, readTyped, shownFormat, writeDate } from './date-text.ts';
import { isInsideLabel, markupOf, type Layer, type Looks } from './markup.ts';
import { attachPicker, type Change, type Picker } from './picker.ts';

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
  /** What the picker's date says to the server side. */
  declare pickedValue?: string;
  /** The widget itself sets the date. */
  declare skipsChange?: boolean;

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
    if (set['datePicker'] && !this.picker) this.addPicker();
    delete set['datePicker'];
    if (this.picker) this.updatePicker(set);
    else if ('value' in set) set['value'] = shownDate(set['value'], this.type);
    delete set['pickerOptions'];
    this.draw();
    super.updateElement(set);
    this.followVisibility();
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    const group = this.groupAround();
    if (firstLevel && group) showState(group.getRootObject(), '');
    if (firstLevel) for (const node of [this.labelNode, this.helpNode]) node?.remove();
    super.close(firstLevel, triggerAnimation);
  }

  // ---- The markup around the field ----

  /** The group of fields that it stands in. */
  private groupAround(): Element | undefined {
    return isWidget(this.parent, 'BSGroup') ? (this.parent as Element) : undefined;
  }
  private isInHorizontalForm(): boolean {
    let at: Parent | undefined = this.parent;
    while (at && !isWidget(at, 'BSForm')) at = at.parent;
    return Boolean((at as { horizontal?: boolean } | undefined)?.horizontal);
  }

  /** Brings the markup in line with the widget's properties. An error goes over its state and its help text. */
  draw(): void {
    const group = this.groupAround();
    const { errorMessage, className } = this;
    const own = this as unknown as Partial<Looks>;
    const markup = markupOf(
      { ...pick(own), ...(errorMessage && { state: 'error' }) },
      { isHorizontal: this.isInHorizontalForm(), isGrouped: group !== undefined },
    );
    this.nest(markup.layers);
    setClasses(this, `${markup.field} ${className || ''}`.trim());
    this.drawBesideField(markup.icon);
    if (group) showState(group.getRootObject(), markup.group);
    this.drawLabel(markup.label);
    const help = errorMessage || this.helpText;
    if (help) (this.helpNode ??= make('p', 'help-block')).textContent = help;
    else this.helpNode?.remove();
    this.placeTexts();
  }

  /** Puts the field into the nodes that belong around it. */
  private nest(layers: Layer[]): void {
    const { layers: old = [], domObj } = this;
    if (layers.map(({ kind }) => kind).join() !== old.map(({ kind }) => kind).join()) {
      const before = this.getRootObject();
      const isHidden = this.visible === false;
      if (isHidden) show(this);
      const nodes = layers.map(({ kind }) => ({ kind, node: make(kind === 'label' ? 'label' : 'div') }));
      for (const [place, { node }] of nodes.entries()) nodes[place - 1]?.node.append(node);
      const outermost = nodes[0]?.node;
      if (outermost && before.parentNode) before.before(outermost);
      const innermost = nodes.at(-1)?.node;
      if (innermost) move(domObj, innermost, null);
      else if (before.parentNode) move(domObj, before.parentNode, before);
      if (before !== domObj) before.remove();
      this.layers = nodes;
      const root = this.getRootObject();
      for (const name of this.foreignClasses ?? []) {
        if (before.classList.contains(name)) root.classList.add(name);
        if (before === domObj) domObj.classList.remove(name);
      }
      if (isHidden) hide(this);
    }
    const { foreignClasses = [] } = this;
    for (const [place, { classes }] of layers.entries()) {
      setClasses({ domObj: this.layers![place]!.node, foreignClasses }, classes);
    }
  }

  /** What stands right after the field: the part that a screen's style may draw in its place, its icon, its text. */
  private drawBesideField(icon: string): void {
    const { type, label } = this;
    const beside: (HTMLElement | Text)[] = [];
    if (isInsideLabel(type)) {
      this.customSpan ??= make('span');
      this.customSpan.className = `custom-${type}`;
      beside.push(this.customSpan);
    } else this.customSpan?.remove();
    if ((this as Partial<Looks>).feedback) {
      this.iconNode ??= make('span');
      this.iconNode.ariaHidden = 'true';
      this.iconNode.className = icon;
      beside.push(this.iconNode);
    } else this.iconNode?.remove();
    if (isInsideLabel(type)) {
      this.labelText ??= new Text();
      this.labelText.data = label ?? '';
      beside.push(this.labelText);
    } else this.labelText?.remove();
    this.beside = beside;
  }

  private drawLabel(classes: string): void {
    const { label, type, id } = this;
    if (isInsideLabel(type) || (!label && !this.labelNode)) {
      this.labelNode?.remove();
      return;
    }
    const node = (this.labelNode ??= make('label'));
    node.htmlFor = kitId(id);
    node.className = classes;
    if (node.textContent !== (label ?? '')) node.textContent = label ?? '';
  }

  /** The label and the help text stand in the outermost node, or beside it, or beside the group that holds the field. */
  private placeTexts(): void {
    let at: ChildNode = this.domObj;
    for (const node of this.beside ?? []) {
      if (at.nextSibling !== node) at.after(node);
      at = node;
    }
    const root = this.getRootObject();
    const group = this.groupAround() as (Element & { type?: string }) | undefined;
    const isPart = group?.type === 'input';
    const beside = isPart ? group.domObj : root;
    const label = isInsideLabel(this.type) ? undefined : this.labelNode;
    const isBlock = this.layers?.[0]?.kind === 'group';
    delete this.labelObj;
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
    } else if (beside.parentNode && beside.nextSibling !== help) beside.after(help);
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
    this.draw();
  }

  // ---- Dates ----

  private addPicker(): void {
    const { domObj, type } = this;
    if (!(domObj instanceof HTMLInputElement)) return;
    const options = {
      useCurrent: false,
      locale: moment.locale(),
      format: shownFormat(type) ?? false,
      // Options name dates as the server side does, and users type them as they like.
      parseInputDate: (given: unknown) =>
        moment(
          typeof given === 'string' ? (readTyped(given, this.type, this.format()) ?? NaN) : (given as Date),
        ),
    };
    domObj.type = 'text';
    domObj.addEventListener('focus', () => this.beginToday()); // before the picker hears it, and opens
    const picker = attachPicker(domObj, options, (event) => this.onPick(event));
    this.picker = picker;
    owned(this, () => picker.destroy());
  }
  /** As the picker shows dates. */
  private format(): string | false {
    return this.picker?.format() ?? shownFormat(this.type) ?? false;
  }

  private updatePicker(set: PropertySet): void {
    const picker = this.picker!;
    this.skipsChange = true;
    try {
      if (isDateType(set['type'])) {
        picker.format(shownFormat(this.type) ?? false);
        set['type'] = 'text';
      }
      if (set['pickerOptions']) picker.options(libraryOptions(set['pickerOptions']));
    } catch (error) {
      reportFault(this, String(error));
    }
    if ('value' in set) {
      const date = readDate(set['value'], this.type, this.format());
      picker.date(date ?? null);
      this.pickedValue = writeDate(date, this.type);
      delete set['value'];
      const field = this.domObj as HTMLInputElement;
      if (isMasked(this, 'value')) {
        const text = this.maskString(field.value);
        picker.date(null); // or it would show the date when somebody goes to the field
        field.value = text;
      }
    }
    this.skipsChange = false;
  }

  private onPick(event: Change): void {
    if (this.skipsChange) return;
    const value = writeDate(event.date ? event.date.toDate() : undefined, this.type);
    if (value === this.pickedValue) return; // the picker has read again what it shows
    this.pickedValue = value;
    this.setError('', true);
    Client.mainFrame.sendEvents([
      ...this.changeValueEvent(),
      eventOf(this, 'onChange', this.saveEvent(event)),
    ]);
  }

  override changeValueEvent(): UiEvent[] {
    if (!this.picker) return super.changeValueEvent();
    const { validationMessage } = this.domObj as HTMLInputElement;
    this.value = this.pickedValue ?? '';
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

  showPicker(): void {
    if (!this.picker) throw new Error(`The field ${this.id} has no picker`);
    this.beginToday();
    this.picker.show();
  }
  /** An empty field would open where the last date was. */
  private beginToday(): void {
    if (this.picker && !this.picker.date()) this.picker.viewDate(new Date());
  }
}
publish({ BSInput });

const pick = ({
  type,
  xs,
  sm,
  md,
  lg,
  formGroup,
  feedback,
  disabled,
  inline,
  height,
  state,
}: Partial<Looks>): Partial<Looks> =>
  ({ type, xs, sm, md, lg, formGroup, feedback, disabled, inline, height, state }) as Partial<Looks>;

/** Shows the state of a field on the group that holds it. */
function showState({ classList }: HTMLElement, words: string): void {
  for (const name of ['has-success', 'has-warning', 'has-error', 'has-feedback']) {
    classList.toggle(name, words.split(' ').includes(name));
  }
}

/** Moves a field in which the user may be typing. */
function move(field: HTMLElement, parent: ParentNode, before: Node | null): void {
  const isActive = document.activeElement === field;
  parent.insertBefore(field, before);
  if (isActive) field.focus({ preventScroll: true });
  // An empty select would show its first option on iPhones.
  if (field instanceof HTMLSelectElement && field.value === '') field.value = '';
}
