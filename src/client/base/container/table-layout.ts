import type { Element, Parent } from '../../runtime/element/element.ts';
import { rootNodes } from '../../runtime/element/tree.ts';
import { Client } from '../../runtime/namespace.ts';
import { elementOfNode } from '../../runtime/lookups.ts';
import type { Container } from './container.ts';

/** Children in the cells of a table, and the commands that change rows and cells one by one. */

export interface Table {
  /** Visible children in a row. */
  columns: number;
  /** Visible cells in the row that is being filled; 0 when the next child begins a row. */
  filled: number;
  row?: HTMLTableRowElement | undefined;
  /** Sees a hidden child appear: only then does it need a column. */
  hidden?: MutationObserver;
}

const rowsOf = ({ domObj }: Container): HTMLTableRowElement[] =>
  [...domObj.children].filter((node): node is HTMLTableRowElement => node.tagName === 'TR');

const isShown = ({ style }: HTMLElement): boolean => style.display !== 'none';

/** A child that only waits for its entering animation counts as shown. */
const isHidden = (child: Parent, node: HTMLElement): boolean =>
  !(child as Element).startHidden && (child.visible === false || !isShown(node));

export function placeInTable(container: Container, table: Table, child: Parent, node: HTMLElement): void {
  if (table.filled === 0 || table.row?.parentNode !== container.domObj) {
    table.row = document.createElement('tr');
    table.filled = 0;
    container.domObj.append(table.row);
  }
  const cell = document.createElement('td');
  cell.append(node);
  table.row.append(cell);
  if (isHidden(child, node)) {
    cell.style.display = 'none';
    table.hidden ??= new MutationObserver((changes) => {
      if (changes.some(({ target }) => isShown(target as HTMLElement))) container.changeLayout();
    });
    table.hidden.observe(node, { attributeFilter: ['style'] });
  } else table.filled = (table.filled + 1) % table.columns;
}

/** From now on the cells are left as they are. */
export function giveUpTable(container: Container): void {
  container.table?.hidden?.disconnect();
  delete container.table;
}

/** Drops the cells at a row's end, and the rows before it, that a leaving child empties. */
export function leaveTable({ domObj }: Container, table: Table, child: Parent): void {
  for (const root of rootNodes(child).reverse()) {
    let row = root.isConnected ? root.closest('td')?.parentElement : undefined;
    if (row?.parentElement !== domObj) continue;
    while (row) {
      const before = row.previousElementSibling as HTMLElement | null;
      let last = row.lastElementChild;
      while (last && (!last.hasChildNodes() || last.contains(root))) {
        last.remove();
        last = row.lastElementChild;
      }
      if (last) break;
      row.remove();
      row = before ?? undefined;
    }
  }
  table.row = domObj.lastElementChild as HTMLTableRowElement | undefined;
  const cells = [...(table.row?.cells ?? [])];
  table.filled = cells.filter(isShown).length % table.columns;
}

// ---- Commands of the server ----

export const getCell = (
  container: Container,
  row: number,
  column: number,
): HTMLTableCellElement | undefined => rowsOf(container)[row]?.cells[column];

export function setRowSpan(container: Container, row: number, column: number, span: number): void {
  const cell = getCell(container, row, column);
  if (!cell) return;
  cell.rowSpan = span;
  const covered = rowsOf(container).slice(row + 1, row + span);
  for (const { cells } of covered) removeCell(container, cells[column]);
}

export function setColSpan(container: Container, row: number, column: number, span: number): void {
  const cell = getCell(container, row, column);
  if (!cell) return;
  cell.colSpan = span;
  const { cells } = cell.parentElement as HTMLTableRowElement;
  for (const covered of [...cells].slice(column + 1, column + span)) removeCell(container, covered);
}

/** What the server calls an element: its id, or a record with it. */
export type ElementReference = string | { id: string };

export function setCellContent(
  cell: HTMLTableCellElement,
  element: ElementReference,
  operation?: string,
): void {
  const id = typeof element === 'string' ? element : element.id;
  const widget = Client.eleMap[id] as unknown as Element | undefined;
  if (!widget) return;
  if (operation === 'replace') cell.replaceChildren();
  cell.append(widget.getRootObject());
}

/** Closes the widgets in a cell. */
export function emptyCell(container: Container, cell: HTMLTableCellElement | undefined): void {
  for (const node of [...(cell?.childNodes ?? [])].reverse()) {
    const isRoot = (child: Parent): boolean => rootNodes(child).includes(node as HTMLElement);
    const widget = container.elements?.find(isRoot) ?? elementOfNode(node);
    widget?.close(true);
    const siblings = widget?.parent?.elements;
    if (siblings?.includes(widget!)) siblings.splice(siblings.indexOf(widget!), 1);
    node.remove();
  }
}

export function removeCell(container: Container, cell: HTMLTableCellElement | undefined): void {
  emptyCell(container, cell);
  cell?.remove();
}

export function addRow(container: Container, { columns }: Table, place?: number): void {
  const rows = rowsOf(container);
  if (place !== undefined && place > rows.length) return;
  const row = document.createElement('tr');
  for (let i = 0; i < columns; i++) row.append(document.createElement('td'));
  container.domObj.insertBefore(row, rows[place ?? rows.length] ?? null);
}

export function removeRow(container: Container, place: number): void {
  const row = rowsOf(container)[place];
  for (const cell of [...(row?.cells ?? [])]) removeCell(container, cell);
  row?.remove();
}

export function addColumn(container: Container, table: Table, place?: number): void {
  for (const row of rowsOf(container)) {
    row.insertBefore(document.createElement('td'), row.cells[place ?? row.cells.length] ?? null);
  }
  table.columns++;
}

export function removeColumn(container: Container, place: number): void {
  for (const { cells } of rowsOf(container)) removeCell(container, cells[place]);
}
