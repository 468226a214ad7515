/*
 * Draws a button whose look is a single class string, worked out from the widget's fields.
 * Building makes the button element with a span and a text node; later changes run through the
 * property table, whose handlers store the value, put a new class string into the set and
 * rearrange the span where icon or label are concerned. The base class gets the same set
 * afterwards, so it sees what the handlers have added.
 */
import type { IonButton as Properties } from '../../shared/widgets/ion/buttons.ts';
import { Button } from '../base/button.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { later } from '../runtime/element/owned.ts';
import { getIconClass } from './icons.ts';
import { isWidget } from '../ui/is-widget.ts';
import { joined, kept, styling } from './kept.ts';
import { make } from '../ui/make.ts';
import { named } from './marks.ts';
import { registerClickListener } from './press.ts';

/**
 * Shared by both fab properties: for 'bottom' the mark is 'fab-bottom'. The class string comes
 * last because it is built from the fields.
 */
const edge =
  (property: 'fab' | 'fabAlignment') =>
  (button: IonButton, value: string, set: PropertySet): void => {
    named(property, (name) => `fab-${name}`)(button, value);
    set['className'] = button.classes();
  };

const properties: PropertyTable<IonButton, Properties> = {
  ...kept('itemSide'),
  ...styling('color', 'outline', 'clear', 'round', 'block', 'full'),
  for(button, id) {
    // The view has made its other elements by then.
    later(button, 100, () => button.focusOnClick(id));
  },
  ...styling('size'),
  fab: edge('fab'),
  fabAlignment: edge('fabAlignment'),
  // The class string depends only on whether there is a label, so going from '' to 'Add' renews it
  // and going from 'Add' to 'Save' does not. wasEmpty has to be read before the text is
  // overwritten.
  label(button, label, set) {
    const wasEmpty = !button.textObj.data;
    button.textObj.data = label ?? '';
    if (wasEmpty !== !label) set['className'] = button.classes();
    button.arrange();
  },
  // A new icon reuses the element; an empty one drops it, and arrange then leaves it out of the
  // span. iconObj must be settled before classes() reads it.
  icon(button, icon, set) {
    button.icon = icon;
    if (icon) (button.iconObj ??= make('ion-icon')).className = getIconClass(icon);
    else button.iconObj = undefined;
    set['className'] = button.classes();
    button.arrange();
  },
  iconPosition(button, position, set) {
    button.iconPosition = position;
    set['className'] = button.classes();
    button.arrange();
  },
};

export class IonButton extends Button {
  declare inner: HTMLElement;
  /**
   * Also the only store of the label: classes and arrange read the text from here, and it is ''
   * when there is none.
   */
  declare textObj: Text;
  declare iconObj?: HTMLElement | undefined;
  /** Gets the focus at each click. */
  declare objToFocus?: HTMLElement;
  declare itemSide?: string;
  declare className?: string;
  declare color?: string;
  declare outline?: boolean;
  declare clear?: boolean;
  declare round?: boolean;
  declare block?: boolean;
  declare full?: boolean;
  declare size?: string;
  declare fab?: string;
  declare fabAlignment?: string;
  /**
   * Kept beside iconObj because arrange makes the spoken name from it.
   */
  declare icon?: string;
  declare iconPosition?: string;

  /**
   * Text and span are made before create, since the property handlers write into them. The type
   * 'button' keeps a click from submitting a surrounding form.
   */
  override build(definition: WidgetDefinition): void {
    this.textObj = new Text();
    this.inner = make('span', 'button-inner', this.textObj);
    const button = make('button', '', this.inner);
    button.type = 'button';
    registerClickListener(this, button);
    definition['className'] ??= '';
    this.create(button, definition);
  }
  /**
   * Replaces the inherited step with nothing: the content is the span from build.
   */
  override createChildren(): void {}

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  /**
   * The prefix 'bar-' goes to the base, colour and icon classes, not to the shape classes. For
   * clear, outline and 'danger' the second class is 'button-clear-outline-danger'. Without an
   * iconPosition the icon counts as 'left' beside a label and as 'only' without one.
   */
  classes(): string {
    const { parent, outline, clear, size, fab, fabAlignment, iconObj, iconPosition } = this;
    const bar = isWidget(parent, 'IonButtons') ? 'bar-' : '';
    const variant = `${clear ? 'clear-' : ''}${outline ? 'outline-' : ''}`;
    const position = iconPosition || (this.textObj.data ? 'left' : 'only');
    return joined(
      'disable-hover',
      `${bar}button`,
      `${bar}button-${variant}${this.color || 'default'}`,
      isWidget(parent, 'IonItem') && 'item-button',
      outline && 'button-outline',
      clear && 'button-clear',
      this.round && 'button-round',
      this.block && 'button-block',
      this.full && 'button-full',
      size && `button-${size}`,
      fab && `button-fab button-fab-${fab}`,
      fab && fabAlignment && `button-fab-${fabAlignment}`,
      iconObj && `${bar}button-icon-${position}`,
      this.className,
    );
  }

  /** Puts icon and label into their order; an icon that stands alone says what the label would. */
  arrange(): void {
    const { inner, textObj, iconObj, iconPosition } = this;
    const parts = iconPosition === 'only' ? [] : [textObj];
    if (iconObj && iconPosition === 'right') inner.replaceChildren(...parts, iconObj);
    else inner.replaceChildren(...(iconObj ? [iconObj] : []), ...parts);
    if (!iconObj) return;
    const isAlone = iconPosition === 'only' || !textObj.data;
    iconObj.role = isAlone ? 'img' : null;
    // With the label hidden by 'only', the label is the name; without a label 'md-add' gives
    // 'add'. Null removes the attribute, so an icon beside its label is not read out twice.
    iconObj.ariaLabel = isAlone ? textObj.data || this.icon!.replace(/^(md|ios|logo)-/, '') : null;
  }

  /** Phones show their keyboard only for a focus that comes within the touch. */
  focusOnClick(id: string): void {
    const target = Client.eleMap[id]?.['domObj'] as HTMLElement | undefined;
    if (!target) return;
    // The listener is added once and reads objToFocus at the click, so a later call only has to
    // change the target.
    if (!this.objToFocus) {
      this.domObj.removeAttribute('click-delay');
      const focus = (): void => {
        this.objToFocus!.blur(); // reports what was typed before the click
        this.objToFocus!.focus();
      };
      this.domObj.addEventListener('click', focus, { capture: true });
    }
    this.objToFocus = target;
  }
}
publish({ IonButton });
