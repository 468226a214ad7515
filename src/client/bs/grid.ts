import type * as Properties from '../../shared/widgets/bs/grid.ts';
import { Container } from '../base/container/container.ts';
import type { PropertySet } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { ending, type Look } from '../ui/class-words.ts';
import { applyLook } from './helper.ts';
import type { Place } from './place.ts';

const container: Look<Properties.BSContainer, Place> = {
  styling: ['type'],
  words: [({ type }) => type || 'container'],
};

export class BSContainer extends Container {
  override updateElement(set: PropertySet): void {
    applyLook(this, set, container);
    super.updateElement(set);
  }
}

const row: Look<Properties.BSRow, Place> = { words: ['row'] };

export class BSRow extends Container {
  override updateElement(set: PropertySet): void {
    applyLook(this, set, row);
    super.updateElement(set);
  }
}

const cell: Look<Properties.BSCell, Place> = {
  styling: ['xs', 'sm', 'md', 'lg', 'offsetXs', 'offsetSm', 'offsetMd', 'offsetLg'],
  words: [
    ending('col-lg-', 'lg'),
    ending('col-md-', 'md'),
    ending('col-sm-', 'sm'),
    ending('col-xs-', 'xs'),
    ({ xs, sm, md, lg }) => !(xs || sm || md || lg) && 'col-md-4',
    ending('col-xs-offset-', 'offsetXs'),
    ending('col-sm-offset-', 'offsetSm'),
    ending('col-md-offset-', 'offsetMd'),
    ending('col-lg-offset-', 'offsetLg'),
  ],
};

/** Columns of a row. */
export class BSCell extends Container {
  override updateElement(set: PropertySet): void {
    applyLook(this, set, cell);
    super.updateElement(set);
  }
}
publish({ BSContainer, BSRow, BSCell });
