import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../core/session/session.ts';
import type { Parent } from '../core/ui/element/tree.ts';
import type { Child, RemElem } from '../core/ui/rem-elem.ts';
import type { View } from '../core/ui/view.ts';
import type { Database } from '../database/database.ts';
import type { JsonQuery, QueryToken } from '../database/model/query.ts';
import type { DataMap } from './datamap.ts';
import type * as order from './order.ts';
import type * as paging from './paging.ts';
import { LikeTypes, type ColumnFilter, type SearchOptions } from './qbe.ts';
import type * as references from './references.ts';
import type { DataRow, RowClass } from './row.ts';
import type { DataSchema } from './schema.ts';
import type { OutputElement, RowElementEntry } from './ui/bindings.ts';
import type { DeclaredElements } from './ui/declared.ts';
import type { DataGroup } from './ui/groups.ts';

/** What a hook may give: its outcome, at once or after a wait. */
export type HookAnswer<T = void> = Waiting<T | void> | T | void;

/** What went wrong, and where. */
export interface ErrorInfo {
  source: 'load' | 'save' | 'validation';
  row?: DataRow | undefined;
  /** The column, when a validation names one. */
  column?: string;
}

/** A query as a map keeps it: data, an SQL text, or none. */
export type MapQuery = JsonQuery | string | null;

export type SparseList<T> = (T | undefined)[];

/** What a data map keeps, and the hooks through which derived classes and screens follow it. */
export abstract class MapState<R extends DataRow> {
  declare view: View | undefined;
  /** Where the map was declared. One that code has made has none, and shows its rows nowhere. */
  declare parentElement: DataMap<any> | View | RemElem | undefined;
  declare app: Session | undefined;
  declare id: string;
  /** The design id, shared by all copies of the map. */
  declare pid: string | undefined;
  declare name: string | undefined;
  /** The object that "this" means in the query's references, when it is not the map. */
  declare this: object | undefined;

  /** All rows in the order in which they were loaded. Pages that are not loaded leave gaps, here and in the next. */
  rows: SparseList<R> = [];
  /** The rows that are neither hidden nor deleted, in the order in which they are shown. */
  uiRows: SparseList<R> = [];
  _schema: DataSchema | null = null;
  declare rowClass: RowClass<R> | undefined;
  _position: number | null = null;
  /** The current row when it was last looked at. */
  oldRow: R | null = null;

  _query: MapQuery = null;
  declare _dataStore: Database | undefined;
  clientRefs: references.ClientReferences | null = null;
  autoLoad = false;
  /** The map loads as soon as its list is visible. */
  needReload = false;
  /** Loads keep no more rows than this; 0 for all. */
  maxRows = 0;
  loaded = false;
  /** Its rows were to be loaded, and not only those for which somebody has looked. */
  isWanted = false;
  /** A load is putting its rows in. */
  loadingData = false;
  /** Loads of all rows are numbered, since of two at once the newer one wins: the last begun, the last shown. */
  loadsBegun = 0;
  loadsShown = 0;
  /** What loads before this one bring belongs to nobody: the list shows the rows of another one now. */
  loadsDropped = 0;
  declare elapsedTimes: { qry?: number; tot?: number; net?: number } | undefined;
  /** Set by the synchronization: more rows may follow. */
  declare partial: boolean | undefined;
  /** A save finds its rows by all values as they were loaded, not by their key alone. */
  optimisticLocking = false;
  _upsert = false;
  declare dataChangePlanned: boolean;
  /** Another map's query reads this map's current row. */
  observed = false;

  _pageSize = 0;
  _pageLimit = 0;
  /** How many rows have elements. When rows go, the limit sinks to whole pages; what shows behind it stays. */
  rowsInReach = 0;
  dataPagingMode = 0;
  dataPageSize = 100;
  dataPagingPreCount = false;
  loadingPages: number[] = [];
  /** The query has no more rows than this, as far as pages have told. */
  dataEnd = Infinity;
  declare _calcRowCount: number | undefined;

  declare _orderBy: order.Criteria | undefined;
  declare _groupBy: order.Criteria | undefined;
  _sortBy: order.Criterion[] = [];

  searchOptions: SearchOptions = { likeType: LikeTypes.startsWith };
  /** The criteria that the present search has added. */
  declare lkeFilters: ColumnFilter[] | undefined;
  /** Conditions taken out of the query for a search. */
  declare parentRefs: QueryToken[] | undefined;
  searching = false;

  _useWindow = false;
  /** What the definition says about elements, until they are there. */
  declare declared: DeclaredElements | undefined;
  /** The elements of a window, by the places of their rows behind `uiStart`. */
  uiCache: (RowElementEntry | undefined)[] = [];
  declare uiStart: number | undefined;
  declare uiEnd: number | undefined;
  /** The most rows that a client has needed at once. */
  declare maxWindowSize: number | undefined;
  declare lastMissingRecordRequest: string | undefined;
  /** Elements that wait for a row. */
  uiRecycleBin: RowElementEntry[] = [];
  rowsToUpdate: Set<R> = new Set();
  groupsToUpdate: Set<DataGroup> = new Set();
  outputElements: OutputElement[] = [];
  /** What the definition declares inside the map; each row has copies of it. */
  elements: Child[] = [];
  /** Each row holds a copy of the map itself. */
  recursive = false;
  /** The row to which this copy of a map belongs. */
  parent: DataRow | object | null = null;
  declare templateDataMap: DataMap<any> | undefined;
  declare groups: DataGroup[] | undefined;
  /** Those before a load or a sort, until their elements have gone on to the new ones. */
  declare formerGroups: DataGroup[] | undefined;

  // ---- Among the children of an element ----

  setParent(view: View | undefined, parent: Parent): void {
    this.view = view;
    this.parentElement = parent;
  }
  getElementsByPid(pid: string, list: object[]): object[] {
    if (this.pid === pid) list.push(this);
    for (const child of this.elements) child['getElementsByPid']?.(pid, list);
    return list;
  }

  // ---- Hooks: a derived class overrides them, a screen sets them on one map ----

  /** Rows or their elements have changed; once a turn. */
  onDataChange(): HookAnswer {}
  /** A row's element has its values and can be finished. */
  onRowComposition(_row: R, _element: RemElem | null): HookAnswer {}
  onHeaderComposition(_group: DataGroup, _element: RemElem): void {}
  onFooterComposition(_group: DataGroup, _element: RemElem): void {}
  /** Exactly false keeps the current row. */
  onPositionChange(_position: number | null, _next: number | null): unknown {
    return undefined;
  }
  /** Changes of the query hold for this load only; true loads nothing. */
  beforeLoad(_query: MapQuery): HookAnswer<boolean> {}
  afterLoad(): HookAnswer {}
  /** A user has changed a value in an element. */
  onValueChange(_row: R, _column: string, _old: unknown, _value: unknown): void {}
  beforeSave(): HookAnswer {}
  afterSave(): HookAnswer {}
  /** true sends nothing for the row. */
  beforeInsert(_row: R): HookAnswer<boolean> {}
  beforeUpdate(_row: R): HookAnswer<boolean> {}
  beforeDelete(_row: R): HookAnswer<boolean> {}
  afterInsert(_row: R): HookAnswer {}
  afterUpdate(_row: R): HookAnswer {}
  afterDelete(_row: R): HookAnswer {}
  onError(_error: unknown, _info: ErrorInfo): void {}
  /** `skip` set true ends a text search before it begins. */
  onSearch(_text: string, _options: { skip: boolean }): HookAnswer {}
  /** The list asks for more rows; the hook may change by how many. */
  onNextPage(_event: paging.NextPage): void {}
}
