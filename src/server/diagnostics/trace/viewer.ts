import { DTTItem } from './dtt-item.ts';
import { DTTRequest } from './dtt-request.ts';
import type { Parameter } from './convert.ts';
import { ItemTypeMap } from './types.ts';

/**
 * What a viewer of traces asks of requests and items that it has read back: their icons, their nesting, what it shows of
 * each. The viewer is a page of the design environment, which is a program of its own. Nothing here loads this file but its
 * test, and no app needs it.
 */

const { ENTERMETH, EXCEPTION, EXITMETH, INFO, LOG, QUERY, WARNING, WATCH } = ItemTypeMap;

/** What is used of the design environment. */
interface Design {
  AMethod: { DefaultIcon: Icon };
  AConst: { DefaultIcon: Icon };
  /** The texts of its language. */
  rh: { t(key: string): string };
  theApp: { doc: { log(level: string, message: string, sender: string, data: object): void } };
}
const design = (): Design => (globalThis as unknown as { Velt: Design }).Velt;

export interface Icon {
  icon: string;
  color?: string;
}

interface RequestView {
  getIcon(): Icon;
  getInfo(): Record<string, unknown>;
  /** Milliseconds to its last item. */
  getTotalTime(): number;
  getVisibleChildren(): DTTItem[];
  /** The methods among them. */
  getVisibleChildren2(): DTTItem[];
  /** Nests the items in their methods again, or only new ones, which are added. */
  reconnectItems(newItems?: DTTItem[]): void;
  /** Takes a method and what happened in it out of the request. */
  excludeMethod(method: { id: string }): void;
}

interface ItemView {
  /** What happened directly in this method, once the request is connected. */
  items?: DTTItem[];
  /** The item, or something visible in it, is of that kind. */
  isType(kind: string): boolean;
  getVisibleChildren(): DTTItem[];
  getVisibleChildren2(): DTTItem[];
  getInvisibleChildren(): DTTItem[];
  isChildOf(item: DTTItem): boolean;
  getDate(): Date;
  /** What the viewer shows of the item. */
  getInfo(): Record<string, unknown> | Parameter[];
}

declare module './dtt-request.ts' {
  interface DTTRequest extends RequestView {}
}
declare module './dtt-item.ts' {
  interface DTTItem extends ItemView {}
}

/** What is seen of a run of items while its methods are folded. */
class Folded {
  readonly visible: DTTItem[] = [];
  #level = 0;

  /** A request may begin with the exit of a method that has waited: the outermost level has a floor. */
  take(item: DTTItem, hasFloor: boolean): void {
    if (item.type === ENTERMETH) this.#level++;
    else if (item.type === EXITMETH && (this.#level > 0 || !hasFloor)) this.#level--;
    const wanted = item.type === ENTERMETH ? 1 : shownKinds.has(item.type) ? 0 : undefined;
    if (this.#level === wanted) this.visible.push(item);
  }
}
const shownKinds = new Set<string | undefined>([INFO, QUERY, EXCEPTION, WARNING]);

const isMethod = ({ type }: DTTItem): boolean => type === ENTERMETH;

const requestView: RequestView & ThisType<DTTRequest> = {
  getVisibleChildren() {
    const folded = new Folded();
    for (const item of this.items) folded.take(item, true);
    return folded.visible;
  },
  getVisibleChildren2() {
    return this.getVisibleChildren().filter(isMethod);
  },
  getIcon() {
    const visible = this.getVisibleChildren();
    if (visible.some((item) => item.isType(EXCEPTION))) return { icon: 'icon-stop', color: 'red' };
    if (visible.some((item) => item.isType(WARNING))) return { icon: 'icon-stop', color: 'yellow' };
    return (visible.some(isMethod) ? design().AMethod : design().AConst).DefaultIcon;
  },
  getTotalTime() {
    return this.items.reduce((most, { dt = 0 }) => Math.max(most, dt), 0);
  },
  getInfo() {
    const total = this.getTotalTime();
    return { _n: this.name, ...(total && { [design().rh.t('dttview_reqinfo2')]: `${total} ms` }) };
  },
  reconnectItems(newItems) {
    const first = newItems ? this.items.length : 0;
    if (newItems) {
      this.items.push(...newItems);
      this.itemsSent = this.count = this.items.length;
    }
    let method: DTTItem | undefined;
    for (const [i, item] of this.items.entries()) {
      if (i < first) continue;
      item.parent = this;
      const { parentItem } = item;
      if (typeof parentItem === 'string') {
        method = this.items.slice(0, i).findLast((earlier) => earlier.getID() === parentItem);
        if (!method) return complain('Bad DTT item', item);
      }
      if (method) {
        item.parentItem = method;
        (method.items ??= []).push(item);
      }
      if (item.type === ENTERMETH) method = item;
      else if (item.type === EXITMETH) {
        if (!method || method.objid !== item.objid) {
          return complain('Bad DTT request; exit method item without enter item', item);
        }
        method = method.parentItem as DTTItem | undefined;
      }
    }
  },
  excludeMethod({ id }) {
    const isInside = ({ type, objid, parentItem }: DTTItem): boolean =>
      type === ENTERMETH ? objid === id : (parentItem as DTTItem | undefined)?.objid === id;
    this.items = this.items.filter((item) => !isInside(item));
    for (const item of this.items) {
      delete item.items;
      delete item.parentItem;
    }
    this.reconnectItems();
  },
};

function complain(message: string, item: DTTItem): void {
  design().theApp.doc.log('ERROR', message, 'DTTRequest.reconnectItems', { item, now: new Date() });
}

const itemView: ItemView & ThisType<DTTItem> = {
  isType(kind) {
    return this.type === kind || this.getVisibleChildren().some((child) => child.isType(kind));
  },
  getVisibleChildren() {
    const folded = new Folded();
    if (this.type !== ENTERMETH) return folded.visible;
    const { items } = this.parent;
    for (const item of items.slice(items.indexOf(this) + 1)) {
      if (item.type === EXITMETH && item.objid === this.objid) break;
      folded.take(item, false);
    }
    return folded.visible;
  },
  getVisibleChildren2() {
    return (this.items ?? []).filter(isMethod);
  },
  getInvisibleChildren() {
    return (this.items ?? []).filter((item) => !isMethod(item));
  },
  isChildOf(item) {
    return (item.items ?? []).some((child) => child === this || this.isChildOf(child));
  },
  getDate() {
    return new Date(this.parent.start.getTime() + (this.dt ?? 0));
  },
  getInfo() {
    const { type, name, msg, params, parentItem } = this;
    const head = { _i: this.getID(), _n: name, _t: type };
    switch (type) {
      case QUERY:
      case EXCEPTION:
      case WARNING: {
        const outcomes = type === QUERY ? outcomesOf(this) : [];
        const all = [this, ...outcomes].flatMap((item) => item.params ?? []);
        return {
          ...head,
          _exp: type === EXCEPTION,
          ...(outcomes.length && { _r: outcomes.at(-1)!.type }),
          ...Object.fromEntries(all.map(({ _n, _v }) => [_n, _v])),
        };
      }
      case LOG:
        return { ...head, _exp: false, msg };
      case WATCH: {
        const { err, value } = msg as { err?: string; value?: unknown };
        return { _n: name, _v: err ?? value };
      }
      case undefined:
        if (parentItem) return changedBefore(this, parentItem as DTTItem);
    }
    if (params) return params;
    return msg ? { _n: name, _t: type, _exp: true, ...fieldsOf(msg) } : {};
  },
};

/** What came of a statement: its result, or the exception that it ended with. */
function outcomesOf(query: DTTItem): DTTItem[] {
  const { items } = query.parent;
  return items.slice(items.indexOf(query) + 1).filter(({ objid }) => objid === query.getID());
}

/** A statement shows the variables that the one before it has changed. */
function changedBefore(item: DTTItem, method: DTTItem): Parameter[] | Record<string, unknown> {
  const before = (method.items ?? []).slice(0, method.items?.indexOf(item));
  return before.findLast(({ type }) => type === undefined)?.params ?? {};
}

function fieldsOf(msg: unknown): object {
  if (typeof msg !== 'string') return msg as object;
  try {
    if (msg[0] === '{') return JSON.parse(msg) as object;
  } catch {
    // a text that only looks like a record
  }
  return { text: msg };
}

Object.assign(DTTRequest.prototype, requestView);
Object.assign(DTTItem.prototype, itemView);
