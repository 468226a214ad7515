import { compareValues } from '../../core/locale/compare.ts';
import { markKind } from '../../core/kind.ts';
import { publish } from '../../core/namespace.ts';
import type { Child, RemElem } from '../../core/ui/rem-elem.ts';
import * as aggregates from '../aggregates.ts';
import type { DataColumn } from '../columns.ts';
import type { DataRow } from '../row.ts';
import { isWithin, type AnyMap, type CloneMap, type GroupPart } from './bindings.ts';
import { entryOf, takeOut } from './elements.ts';
import { elementBehindList } from './list.ts';
import { writeValue } from './write.ts';

/**
 * Rows that have a value in common. Groups of the first criterion hold those of the next, and so on; a row belongs to one
 * on each level. A group may have a header and a footer in the list: copies of two templates, as rows have theirs.
 */
export class DataGroup {
  declare datamap: AnyMap;
  /** The data map, or the group of the level above. */
  declare owner: AnyMap | DataGroup;
  declare level: number;
  declare column: string;
  declare value: unknown;
  declare rows: DataRow[];
  declare groups: DataGroup[] | null;
  declare header: RemElem | null;
  declare footer: RemElem | null;
  declare map: CloneMap;
  /** Its rows are being written for the first time; the last of them completes it. */
  declare justCreated: boolean;
  /** Its place before a load or a sort has made new groups. */
  declare oldIndex: number | undefined;

  constructor(datamap: AnyMap, owner: AnyMap | DataGroup, level: number, column: string, value: unknown) {
    Object.assign(this, { datamap, owner, level, column, value });
    this.rows = [];
    this.groups = null;
    this.header = null;
    this.footer = null;
    this.map = {};
    this.justCreated = true;
  }

  // ---- Its place ----

  get ownerGroup(): DataGroup | undefined {
    return this.owner instanceof DataGroup ? this.owner : undefined;
  }
  get cardinality(): number {
    return this.rows.length;
  }
  get firstRow(): DataRow | undefined {
    return this.rows[0];
  }
  get lastRow(): DataRow | undefined {
    return this.rows.at(-1);
  }
  get index(): number {
    return this.oldIndex ?? groupsOf(this.owner).findIndex(({ value }) => compareValues(value, this.value));
  }
  /** The group of a level, among this one and those that hold it. */
  getGroup(level: number): DataGroup | undefined {
    return level === this.level ? this : this.ownerGroup?.getGroup(level);
  }
  /** -1, 0 or 1: which of two groups of one level comes first. */
  compare(other: DataGroup): number {
    const { ownerGroup } = this;
    const order = ownerGroup && other.ownerGroup ? ownerGroup.compare(other.ownerGroup) : 0;
    return order || Math.sign(this.index - other.index);
  }

  // ---- Aggregates ----

  private numbers(column: string): number[] {
    return this.rows.map((row) => Number(row.getColumn(column) ?? 0));
  }
  sum(column: string): number {
    return aggregates.sum(this.numbers(column));
  }
  min(column: string): number {
    return aggregates.min(this.numbers(column));
  }
  max(column: string): number {
    return aggregates.max(this.numbers(column));
  }
  range(column: string): number {
    return this.max(column) - this.min(column);
  }
  /** The middle value in the order of the list. */
  median(column: string): number {
    return aggregates.median(this.numbers(column));
  }
  average(column: string): number {
    return aggregates.average(this.numbers(column));
  }
  variance(column: string): number {
    return aggregates.variance(this.numbers(column));
  }
  standardDeviation(column: string): number {
    return Math.sqrt(this.variance(column));
  }

  // ---- Header and footer ----

  /** Writes the header or footer; the first time it is made. */
  updateElement(part: GroupPart): void {
    const { datamap } = this;
    if (!templateOf(datamap, part)) return;
    const isNew = !this[part];
    if (isNew) this.createElement(part);
    const element = this[part]!;
    for (const column of Object.values(datamap.schema!.columns) as DataColumn[]) {
      for (const target of column.getElementsToUpdateForGroup(this, part)) {
        writeValue(column, target, this.firstRow?.getColumn(column.name));
      }
    }
    try {
      if (part === 'header') datamap.onHeaderComposition(this, element);
      else datamap.onFooterComposition(this, element);
    } catch (error) {
      datamap.app?.dttobj.addException('', error); // the list is worth more than what was to be added
    }
    if (isNew) this.appendElement(part);
  }
  createElement(part: GroupPart): void {
    const { datamap } = this;
    const element = templateOf(datamap, part)!.clone(this.map, datamap.view);
    element.setDataGroup(this);
    this[part] = element;
  }
  appendElement(part: GroupPart): void {
    const { datamap, ownerGroup } = this;
    const child = this[part] as unknown as Child;
    const container = templateOf(datamap, part)!.parent;
    const isInHeader = part === 'footer' && this.nestedFooters();
    if (isInHeader) {
      (this.map[container.id] as RemElem).appendChild(child);
      return;
    }
    const outer = this.nestedHeaders() ? ownerGroup?.getRowContainer() : undefined;
    const behind = this.getNextOuterElement()?.id ?? (outer ? undefined : elementBehindList(datamap));
    (outer ?? datamap.schema!.listBox!).insertBefore(child, behind);
  }
  removeElement(part: GroupPart): void {
    const element = this[part];
    this[part] = null;
    if (element) takeOut({ element, map: this.map });
  }
  closeElement(part: GroupPart): void {
    this[part]?.close();
    this[part] = null;
  }

  // ---- Where elements go ----

  /** The row template lies in the header template: so each group's rows stand in its own header. */
  nestedHeaders(): boolean {
    const { template, headerTemplate } = this.datamap;
    return Boolean(template) && isWithin(template!, headerTemplate);
  }
  nestedFooters(): boolean {
    const { headerTemplate, footerTemplate } = this.datamap;
    return Boolean(footerTemplate) && isWithin(footerTemplate!, headerTemplate);
  }
  /** What holds the rows of this group alone. */
  getRowContainer(): RemElem | undefined {
    if (!this.nestedHeaders()) return undefined;
    return this.map[this.datamap.template!.parent.id] as RemElem | undefined;
  }
  /** The footer, when it stands among the rows. */
  private get footerBehindRows(): RemElem | null {
    const { template, footerTemplate } = this.datamap;
    return footerTemplate?.parent === template?.parent ? this.footer : null;
  }
  getElementBehindRows(): RemElem | undefined {
    return this.footerBehindRows ?? (this.nestedHeaders() ? undefined : this.getNextOuterElement());
  }
  getFirstOuterElement(): RemElem | undefined {
    if (this.header) return this.header;
    if (!this.nestedHeaders()) {
      const first = this.groups?.length
        ? firstOf(this.groups, (group) => group.getFirstOuterElement())
        : firstOf(this.rows, insertedElement);
      if (first) return first;
    }
    return (!this.nestedFooters() && this.footer) || undefined;
  }
  getNextOuterElement(): RemElem | undefined {
    const next = groupsOf(this.owner)[this.index + 1];
    if (next) return next.getFirstOuterElement() ?? next.getNextOuterElement();
    const { ownerGroup } = this;
    return (
      ownerGroup?.footerBehindRows ?? (this.nestedHeaders() ? undefined : ownerGroup?.getNextOuterElement())
    );
  }

  // ---- Its end ----

  /** A row leaves; with `reusing` the group is one of those from before a load, of which only elements are left. */
  removeRow(row: DataRow, reusing: boolean): void {
    const { ownerGroup } = this;
    const place = this.rows.indexOf(row);
    if (place >= 0) this.rows.splice(place, 1);
    if (row.group === this) row.group = undefined;
    const { firstRow } = this;
    if (!firstRow || (reusing && place === 0)) this.remove(reusing);
    else if (!reusing) {
      if (firstRow.hasElement() || firstRow.ueTimer) {
        this.updateElement('header');
        this.updateElement('footer');
      } else this.hideRow();
    }
    ownerGroup?.removeRow(row, reusing);
  }
  /** A row has lost its element, since it stands beyond the list's limit now. */
  hideRow(): void {
    if (!this.rows.some((row) => row.hasElement())) this.removeElements();
    this.ownerGroup?.hideRow();
  }
  remove(reusing: boolean): void {
    this.removeElements();
    for (const group of this.groups ?? []) group.remove(reusing);
    if (reusing) return;
    const siblings = groupsOf(this.owner);
    const place = siblings.indexOf(this);
    if (place >= 0) siblings.splice(place, 1);
  }
  private removeElements(): void {
    this.removeElement('footer');
    this.removeElement('header');
  }
  close(): void {
    this.closeElement('footer');
    this.closeElement('header');
    for (const group of this.groups ?? []) group.close();
  }
}
markKind(DataGroup, 'group');
publish('DataGroup', DataGroup);

const groupsOf = (owner: AnyMap | DataGroup): DataGroup[] => (owner.groups ?? []) as DataGroup[];

const templateOf = (map: AnyMap, part: GroupPart): RemElem | null | undefined =>
  part === 'header' ? map.headerTemplate : map.footerTemplate;

const insertedElement = (row: DataRow): RemElem | undefined => {
  const entry = entryOf(row);
  return entry?.append ? undefined : entry?.element;
};

function firstOf<T>(list: readonly T[], find: (one: T) => RemElem | undefined): RemElem | undefined {
  for (const one of list) {
    const found = find(one);
    if (found) return found;
  }
  return undefined;
}
