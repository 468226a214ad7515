import { publish } from '../../core/namespace.ts';
import { convertDeep, jsonText, type Parameter } from './convert.ts';
import type { DTTRequest } from './dtt-request.ts';
import { ItemTypeMap } from './types.ts';

/** One thing that happened in a traced request. */
export class DTTItem {
  declare parent: DTTRequest;
  /** Its place among all items of the request, counted from 1, also when earlier ones are no longer held. */
  declare number: number;
  /** Milliseconds since the request's start; absent in its first. */
  declare dt?: number;
  /** Milliseconds since the item before it. */
  declare delta?: number;
  /** The design id of what produced it, or the id of the statement whose outcome it is. */
  declare objid: string | undefined;
  declare type: string | undefined;
  declare name?: string;
  declare msg: unknown;
  /** The method entry around it; in an item that was read back its id, until the request is connected again. */
  declare parentItem?: DTTItem | string;
  declare params?: Parameter[];
  declare timeStamp: number;
  /** The statement before it that was not recorded. */
  declare prevItemObjId?: string;
  declare consoleLog?: true;
  /** This loop has stopped the collection. */
  declare filter?: true;
  /** The last values of the variables of a method's statements, as JSON texts. */
  declare lastParValues?: Map<string, string>;

  constructor(
    request: DTTRequest,
    objid: string | undefined,
    type?: string,
    name?: string,
    msg?: unknown,
    parentItem?: DTTItem,
  ) {
    this.parent = request;
    this.timeStamp = Date.now();
    const dt = this.timeStamp - request.start.getTime();
    if (dt) {
      this.dt = dt;
      const previous = request.items.at(-1);
      if (previous) this.delta = dt - (previous.dt ?? 0);
    }
    this.objid = objid;
    this.type = type;
    if (name) this.name = type === ItemTypeMap.INFO ? `Info: ${name}` : name;
    this.msg = type === ItemTypeMap.LOG || type === ItemTypeMap.WATCH ? convertDeep(msg) : msg;
    if (parentItem) this.parentItem = parentItem;
  }

  getID(): string {
    return `ite-${this.parent.id}-${this.number}`;
  }

  toJSON(): Record<string, unknown> {
    const { parent, number, lastParValues, parentItem, ...own } = this;
    if (!parentItem) return own;
    return { ...own, parentItem: typeof parentItem === 'string' ? parentItem : parentItem.getID() };
  }

  /** The item's JSON text. A value that has no JSON form is replaced in it. */
  save(): string {
    try {
      return JSON.stringify(this);
    } catch {
      const { msg, params, ...own } = this.toJSON();
      return JSON.stringify({ ...own, msg: replaced(msg), params: replaced(params) });
    }
  }
}
publish('DTTItem', DTTItem);

const replaced = (value: unknown): unknown => {
  const text = jsonText(value);
  return text && JSON.parse(text);
};
