import type { Common } from '../../../shared/widgets/common.ts';
import type {
  InItem,
  IonBadge as BadgeProperties,
  IonLabel as LabelProperties,
  IonText as TextProperties,
} from '../../../shared/widgets/ion/text.ts';
import { Container } from '../../base/container/container.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { joined, kept, styling } from '../kept.ts';
import { make } from '../../ui/make.ts';
import { named } from '../marks.ts';
import { reachClicks } from '../../ui/reach.ts';
import { retag } from '../../ui/retag.ts';

const title: PropertyTable<IonTitle, Common> = {
  innerText(widget, text) {
    widget.text.innerText = text;
  },
};

/** The title of a bar. */
export class IonTitle extends Element {
  declare text: HTMLElement;

  override build(definition: WidgetDefinition): void {
    this.text = make('div', 'toolbar-title');
    this.text.setAttribute('role', 'heading');
    this.text.ariaLevel = '1';
    this.create(make('ion-title', '', this.text), definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, title);
    super.updateElement(set);
  }
  override createChildren(): void {}
}

const label: PropertyTable<IonLabel, LabelProperties> = { ...kept('itemSide'), color: named('color') };

/** The text of a list's row, as such or made of other widgets. */
export class IonLabel extends Container {
  declare itemSide?: string;
  declare color?: string;

  override build(definition: WidgetDefinition): void {
    definition['tag'] = 'ion-label';
    super.build(definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, label);
    super.updateElement(set);
  }
}

const note: PropertyTable<IonNote, InItem> = kept('itemSide');

/** What a row says beside its label. */
export class IonNote extends Element {
  declare itemSide?: string;

  override build(definition: WidgetDefinition): void {
    this.create(make('ion-note'), definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, note);
    super.updateElement(set);
  }
}

const badge: PropertyTable<IonBadge, BadgeProperties> = { ...kept('itemSide'), ...styling('color') };

export class IonBadge extends Element {
  declare itemSide?: string;
  declare color?: string;
  declare className?: string;

  override build(definition: WidgetDefinition): void {
    definition['className'] ??= '';
    this.create(make('ion-badge'), definition);
  }
  override updateElement(set: PropertySet): void {
    const wasEmpty = !this.domObj.textContent;
    consume(this, set, badge);
    super.updateElement(set);
    if (!wasEmpty || !this.domObj.textContent) return;
    // Web views on iOS paint a badge that was empty only when its looks change.
    const { className } = this.domObj;
    this.domObj.className = '';
    this.domObj.className = className;
  }
  classes(): string {
    return joined(this.color && `badge-${this.color}`, this.className);
  }
}

const text: PropertyTable<IonText, TextProperties> = {
  ...kept('itemSide'),
  type(widget, type) {
    retag(widget, type || 'p');
  },
  ...styling('textColor', 'backColor', 'alignment'),
};

/** A paragraph or a heading. */
export class IonText extends Element {
  declare itemSide?: string;
  declare textColor?: string;
  declare backColor?: string;
  declare alignment?: string;
  declare className?: string;

  override build(definition: WidgetDefinition): void {
    definition['className'] ??= '';
    const { type } = definition as Partial<TextProperties>;
    delete definition['type'];
    this.create(make(type || 'p'), definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, text);
    super.updateElement(set);
  }
  classes(): string {
    const { textColor, backColor, alignment, className } = this;
    return joined(
      textColor && `text-${textColor}`,
      backColor && `back-${backColor}`,
      alignment && `text-${alignment}`,
      className,
    );
  }
  override attachEvents(names?: string[]): void {
    reachClicks(this.domObj, names);
    super.attachEvents(names);
  }
}
publish({ IonTitle, IonLabel, IonNote, IonBadge, IonText });
