import type { IonIcon as IconProperties, IonPicture } from '../../../shared/widgets/ion/text.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { abs } from '../../runtime/addresses.ts';
import { publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { noteMissing } from '../../ui/missing-picture.ts';
import { getIconClass } from '../icons.ts';
import { isWidget } from '../../ui/is-widget.ts';
import { joined, kept, styling } from '../kept.ts';
import { make } from '../../ui/make.ts';
import { named } from '../marks.ts';
import { reachClicks } from '../../ui/reach.ts';

const icon: PropertyTable<IonIcon, IconProperties> = {
  ...kept('itemSide'),
  ...styling('icon', 'active'),
  color: named('color'),
};

export class IonIcon extends Element {
  declare itemSide?: string;
  declare icon?: string;
  declare active?: boolean;
  declare className?: string;
  declare color?: string;

  override build(definition: WidgetDefinition): void {
    definition['className'] ??= '';
    this.create(make('ion-icon'), definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, icon);
    super.updateElement(set);
  }
  classes(): string {
    const name = this.icon && this.active === false ? `${this.icon}-outline` : this.icon;
    return joined(isWidget(this.parent, 'IonItem') && 'item-icon', getIconClass(name), this.className);
  }
  override attachEvents(names?: string[]): void {
    reachClicks(this.domObj, names);
    super.attachEvents(names);
  }
}

const picture: PropertyTable<Picture, IonPicture> = kept('itemSide');

/** A picture in a frame that gives it its shape. What is not said of the picture itself is said of the frame. */
class Picture extends Element {
  declare itemSide?: string;
  declare image: HTMLImageElement;

  protected buildFrame(tag: string, definition: WidgetDefinition): void {
    this.image = make('img');
    this.image.alt = '';
    noteMissing(this, this.image);
    this.create(make(tag, '', this.image), definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, picture);
    const { src } = set;
    delete set['src'];
    super.updateElement(set); // the picture may come with its animation
    if (src) this.image.src = abs(String(src));
    else if (src !== undefined) this.image.removeAttribute('src');
  }
  override attachEvents(names?: string[]): void {
    reachClicks(this.domObj, names);
    super.attachEvents(names);
  }
}

/** A round picture. */
export class IonAvatar extends Picture {
  override build(definition: WidgetDefinition): void {
    this.buildFrame('ion-avatar', definition);
  }
}

/** A square picture. */
export class IonThumbnail extends Picture {
  override build(definition: WidgetDefinition): void {
    this.buildFrame('ion-thumbnail', definition);
  }
}
publish({ IonIcon, IonAvatar, IonThumbnail });
