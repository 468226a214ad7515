import type { DataType } from '../../core/locale/datatypes.ts';
import type { Named } from '../../core/ui/definition.ts';
import type { RemElem } from '../../core/ui/rem-elem.ts';
import type { Widgets } from '../../../shared/widgets/widgets.ts';
import type { DataMap } from '../datamap.ts';
import type { DataRow, QueryRow } from '../row.ts';

/** What the compiler reads off a data map in a screen's tree: its rows, and whether what it names is there. */

interface Values {
  i: number;
  ai: number;
  f: number;
  d: number;
  vc: string;
  c: string;
  cl: string;
  id: string;
  b: boolean;
  da: Date;
  ti: Date;
  dt: Date;
  bl: ArrayBuffer;
  j: any;
}
type ValueOf<C> = C extends { datatype: infer T extends DataType } ? Values[T] | null : any;

type ColumnsOf<D> = D extends { p: infer P extends readonly { name: string }[] } ? P[number] : never;

/** The maps inside the map, of which each row has its own copies. */
type ChildMaps<D> = D extends { children: infer C extends readonly unknown[] }
  ? Named<Extract<C[number], { class: 'DataMap' }>>
  : unknown;

/** A row with its columns, when the tree names them. */
export type DefinedRow<D> = string extends ColumnsOf<D>['name']
  ? QueryRow
  : [ColumnsOf<D>] extends [never]
    ? QueryRow
    : DataRow & { [C in ColumnsOf<D> as C['name']]: ValueOf<C> } & ChildMaps<D>;

/** The rows of a map: `RowOf<Events['eventi']>`. */
export type RowOf<M> = M extends DataMap<infer R> ? R : never;

/** What a handler gets of an element in a row: `open(_event: unknown, { row }: InRow<Events['eventi']>)`. */
export type InRow<M> = RemElem & { readonly row: RowOf<M> };

// ---- Names that lead nowhere ----

type NamedElement<All, N> = Extract<All, { readonly name: N }>;

type PropertyOf<E> = E extends { class: infer K extends keyof Widgets } ? keyof Widgets[K] & string : string;

type TargetFault<All, T> = T extends `${infer N}.${infer P}`
  ? [NamedElement<All, N>] extends [never]
    ? `no element is called ${N}`
    : P extends PropertyOf<NamedElement<All, N>> | `style.${string}`
      ? never
      : `${N} has no property ${P}`
  : ElementFault<All, T>;

type ElementFault<All, N> = N extends string
  ? [NamedElement<All, N>] extends [never]
    ? `no element is called ${N}`
    : never
  : never;

type ColumnFault<D, C> = [ColumnsOf<D>] extends [never]
  ? never
  : C extends ColumnsOf<D>['name'] | ''
    ? never
    : `there is no column ${C & string}`;

type Member<D, N extends string> = D extends { readonly [P in N]: infer V } ? V : never;
type KeysOf<R> = [R] extends [never] ? never : keyof R;
type EntriesOf<R> = R[keyof R];

type FaultsIn<All, D> =
  | ElementFault<All, Member<D, 'template'> | Member<D, 'headerTemplate'> | Member<D, 'footerTemplate'>>
  | TargetFault<All, KeysOf<Member<D, 'fills'>>>
  | ColumnFault<D, EntriesOf<Member<D, 'fills'>>>
  | ElementFault<All, KeysOf<Member<D, 'feeds'>>>
  | ColumnFault<D, Extract<EntriesOf<Member<D, 'feeds'>>, readonly unknown[]>[number]>;

/** What the data maps of a tree name although it is not there. `All` are the tree's definitions on all levels. */
export type MapFaults<All, D = All> = D extends { readonly class: 'DataMap' }
  ? FaultsIn<All, D> extends infer F extends string
    ? `${D extends { name: infer N extends string } ? N : 'a data map'}: ${F}`
    : never
  : never;
