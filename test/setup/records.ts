import type { ElementConfig } from '../../src/shared/wire/element-config.ts';
import type { UiCommand } from '../../src/shared/wire/ui-command.ts';

/**
 * A data map's half of a virtual list, for pages that have no server side: gives the records of each window that the list asks
 * for a row, and uses rows again. It travels to the page as a text, so it may use nothing from outside.
 */
function recordRows(
  list: string,
  send: (...commands: UiCommand[]) => void,
  makeRow: (id: string) => ElementConfig,
): (window: { start: number; end: number }) => void {
  const rows = new Map<number, string>();
  const free: string[] = [];
  let made = 0;
  return ({ start, end }) => {
    for (const [record, id] of rows) {
      if (record >= start && record < end) continue;
      rows.delete(record);
      free.push(id);
      send({ obj: id, id: 'updateElement', cnt: { visible: false } });
    }
    for (let rownum = start; rownum < end; rownum++) {
      if (rows.has(rownum)) continue;
      const known = free.pop();
      const id = known ?? `${list}-row${made++}`;
      const set = { visible: true, rownum };
      if (known) send({ obj: id, id: 'updateElement', cnt: set });
      else send({ obj: list, id: 'insertBefore', cnt: { child: { ...makeRow(id), ...set } } });
      rows.set(rownum, id);
    }
  };
}

/** Brings `recordRows` into a page. */
export const recordScript = `globalThis.recordRows = ${String(recordRows)}`;

type RecordRows = typeof recordRows;
declare global {
  var recordRows: RecordRows;
}
