import type { IonSpinner as Properties } from '../../shared/widgets/ion/spinner.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { Ion } from './platform.ts';
import { spinnerMarkup, spinners } from './spinner-shapes.ts';

const properties: PropertyTable<IonSpinner, Properties> = {
  itemSide(spinner, side) {
    spinner.itemSide = side;
  },
  color(spinner, color) {
    spinner.color = color;
  },
  type(spinner, type) {
    spinner.type = type;
  },
  duration(spinner, duration) {
    spinner.duration = duration;
  },
  paused(spinner, paused) {
    spinner.paused = paused;
  },
  className(spinner, className) {
    spinner.className = className;
  },
};

/** Says that something is going on. */
export class IonSpinner extends Element {
  declare type?: Properties['type'];
  declare duration?: number;
  declare paused?: boolean;
  declare color?: string;
  declare className?: string;
  declare itemSide?: string;

  static SPINNERS = spinners;

  override build(definition: WidgetDefinition): void {
    const node = document.createElement('ion-spinner');
    node.setAttribute('role', 'progressbar');
    this.create(node, definition);
  }

  override updateElement(set: PropertySet): void {
    const isNew = !this.domObj.hasChildNodes();
    const redraws = isNew || 'type' in set || 'duration' in set;
    consume(this, set, properties);
    set['className'] = this.classes();
    super.updateElement(set);
    if (redraws) this.createSvg();
  }

  private classes(): string {
    const { type = 'ios', color, paused, className } = this;
    const { platform } = Ion;
    const names = [`spinner-${type}`, `spinner-${platform}-${type}`];
    if (color) names.push(`spinner-${platform}-${color}`);
    if (paused) names.push('spinner-paused');
    if (className) names.push(className);
    return names.join(' ');
  }

  createSvg(): void {
    this.domObj.innerHTML = spinnerMarkup(this.type ?? 'ios', this.duration);
  }
}
publish({ IonSpinner });
