/*
 * Builds data tables from nested widgets, in which sections, rows and cells each make their own
 * page node. The kit draws the tick boxes of a selectable table, and the table widget keeps them
 * in step when rows come later, when selectable changes, or when the user ticks the box in the
 * head. Control also runs upwards: a new row asks the table above it for a box, and a new cell
 * asks its section whether it belongs to a head.
 */
import type * as Properties from '../../shared/widgets/md/tabs.ts';
import { Container } from '../base/container/container.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { when, type Look } from '../ui/class-words.ts';
import { above } from '../ui/is-widget.ts';
import { make } from '../ui/make.ts';
import { applyLook, retagged, upgraded } from './helper.ts';
import { componentsOf, downgrade, upgrade, upgradeInside } from './kit.ts';
import type { Place } from './place.ts';
import { box } from './plain.ts';

const table: Look<Properties.MDDataTable, Place> = {
  styling: ['selectable'],
  words: ['mdl-data-table mdl-js-data-table', when('selectable', 'mdl-data-table--selectable')],
};

/** The kit lets the user choose rows of a selectable one; the server side does not get to know them. */
export class MDDataTable extends box(table, 'table') {
  declare selectable?: boolean;
  declare domObj: HTMLTableElement;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    if (this.selectable) upgradeInside(this.domObj);
    // Listens in the capture phase, so chooseAll runs before listeners on the box itself and can
    // keep the event from them.
    this.domObj.addEventListener('change', (event) => this.chooseAll(event), true);
  }
  override updateElement(set: PropertySet): void {
    // Read before the base update, which may change it; only a real switch between on and off
    // touches the boxes.
    const had = Boolean(this.selectable);
    super.updateElement(set);
    const { domObj } = this;
    if (had === Boolean(this.selectable) || !componentsOf(domObj).MaterialDataTable) return;
    if (had) this.removeBoxes();
    else {
      upgrade(domObj);
      upgradeInside(domObj);
    }
  }

  private removeBoxes(): void {
    for (const row of this.domObj.rows) {
      row.classList.remove('is-selected');
      // The box stands in the first cell of a row. Only cells are removed here, so the live list
      // of rows stays whole during the loop.
      const [cell] = row.cells;
      if (!cell || cell.id) continue; // a widget's own
      downgrade(cell);
      cell.remove();
    }
    // addBox takes this class as the sign that rows have boxes; if it stayed, later rows would
    // still get one.
    this.domObj.classList.remove('is-upgraded');
  }

  /** The kit's own way to choose all rows only knows those of the beginning, and fails at a foot. */
  private chooseAll(event: Event): void {
    const { checked } = event.target as HTMLInputElement;
    // Changes of a row's own box, or of a field in a cell, go on undisturbed.
    if (!(event.target as HTMLElement).closest(`th > ${tickBox}`)) return;
    event.stopPropagation();
    // The head's box is among these too, but has no body row around it. With one head row and
    // three body rows, four boxes are set and three rows marked. Setting a box from code fires no
    // change event, so this does not call itself.
    for (const label of this.domObj.querySelectorAll<HTMLElement>(tickBox)) {
      componentsOf(label).MaterialCheckbox?.[checked ? 'check' : 'uncheck']?.();
      label.closest('tbody > tr')?.classList.toggle('is-selected', checked);
    }
  }
  /** Gives a row that comes later the box that the kit has given to the others. */
  addBox(row: HTMLElement): void {
    const kit = componentsOf(this.domObj).MaterialDataTable;
    if (!kit || !this.domObj.classList.contains('is-upgraded')) return; // as only selectable ones are
    const cell = make('td');
    row.prepend(cell);
    // A row of the head or foot keeps the empty cell, so that its columns stay in line with those
    // of the body.
    if (!row.closest('tbody')) return;
    cell.append(kit.createCheckbox_(row));
    upgradeInside(cell);
  }
}

/** How the kit marks the boxes at the rows. */
const tickBox = '.mdl-data-table__select';

/**
 * Gives "thead" for "head" and "tfoot" for "foot"; a missing or empty type gives "tbody".
 */
const tagOf = (type?: string): string => `t${type || 'body'}`;

export class MDTableSection extends Container {
  declare type?: string;

  override build(definition: WidgetDefinition): void {
    this.create(make(tagOf(definition['type'] as string | undefined)), definition);
    upgraded(this);
  }
  override updateElement(set: PropertySet): void {
    this.purgeMyProp(set);
    const { type } = set;
    // The type is dealt with here and kept from the base. An empty one is dropped as well, and the
    // section stays what it was.
    delete set['type'];
    if (type) {
      this.type = String(type);
      retagged(this, tagOf(this.type));
    }
    super.updateElement(set);
  }
}

export class MDTableRow extends Container {
  override build(definition: WidgetDefinition): void {
    this.create(make('tr'), definition);
    upgraded(this);
    const table = above(this, 'MDDataTable');
    // Asked only after create(), since addBox looks for the body around the row.
    if (table instanceof MDDataTable) table.addBox(this.domObj);
  }
}

const cell: Look<Properties.MDTableCell, Place> = {
  styling: ['nonNumeric'],
  words: [when('nonNumeric', 'mdl-data-table__cell--non-numeric')],
};

export class MDTableCell extends Container {
  override build(definition: WidgetDefinition): void {
    // The parent is the row and its parent the section. Only a section of type "head" gives "th";
    // anything else gives "td".
    const section = this.parent.parent;
    const isHead = section instanceof MDTableSection && section.type === 'head';
    this.create(make(isHead ? 'th' : 'td'), definition);
    upgraded(this);
  }
  override updateElement(set: PropertySet): void {
    applyLook(this, set, cell);
    super.updateElement(set);
  }
}
publish({ MDDataTable, MDTableSection, MDTableRow, MDTableCell });
