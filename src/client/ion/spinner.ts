/*
 * Shows a spinner as an element whose classes carry the look and whose content is SVG markup. An
 * update first stores its values, then lets the base class do its part, and draws last, because
 * the drawing reads the stored type and duration.
 */
import type { IonSpinner as Properties } from '../../shared/widgets/ion/spinner.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { joined, kept, styling } from './kept.ts';
import { Ion } from './platform.ts';
import { spinnerMarkup, spinners } from './spinner-shapes.ts';

const properties: PropertyTable<IonSpinner, Properties> = {
  ...kept('itemSide', 'duration'),
  ...styling('type', 'color', 'paused'),
};

/** Says that something is going on. */
export class IonSpinner extends Element {
  declare type?: Properties['type'];
  /**
   * With 0 or nothing here, the drawing falls back to the duration of its shape.
   */
  declare duration?: number;
  declare paused?: boolean;
  declare color?: string;
  declare className?: string;
  declare itemSide?: string;

  static SPINNERS = spinners;

  override build(definition: WidgetDefinition): void {
    const node = document.createElement('ion-spinner');
    node.setAttribute('role', 'progressbar');
    definition['className'] ??= '';
    this.create(node, definition);
  }

  override updateElement(set: PropertySet): void {
    // New markup would start the animation over, so a change of colour or pause leaves it alone.
    // An empty node is drawn even when the update names neither key, as a first one may.
    const redraws = 'type' in set || 'duration' in set || !this.domObj.hasChildNodes();
    consume(this, set, properties);
    super.updateElement(set);
    if (redraws) this.createSvg();
  }
  classes(): string {
    const { color, paused, className } = this;
    const type = this.type ?? 'ios';
    const look = `spinner-${Ion.platform}`;
    return joined(
      `spinner-${type}`,
      `${look}-${type}`,
      color && `${look}-${color}`,
      paused && 'spinner-paused',
      className,
    );
  }

  /**
   * An unknown type yields no markup and leaves the node empty.
   */
  createSvg(): void {
    this.domObj.innerHTML = spinnerMarkup(this.type ?? 'ios', this.duration);
  }
}
publish({ IonSpinner });
