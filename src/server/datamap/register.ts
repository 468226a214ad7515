import type { Session } from '../core/session/session.ts';
import { defineChildKind } from '../core/ui/element/build.ts';
import type { View } from '../core/ui/view.ts';
import { Database } from '../database/database.ts';
import type { JsonQuery } from '../database/model/query.ts';
import type { ColumnDefinition } from './columns.ts';
import { DataMap } from './datamap.ts';
import { referencesIn } from './references.ts';
import type { SchemaDefinition } from './schema.ts';
import type { DefinedRow, MapFaults } from './ui/definition.ts';

/** Lets screens declare data maps among their elements, and databases make them. */

defineChildKind('DataMap', (view, definition, parent) => new DataMap(view, definition, parent) as never);

Database.dataMaps = {
  create(database, { qry, sch, view, this: caller }) {
    const map = new DataMap();
    map.app = database.app as Session | undefined;
    map.view = view as View | undefined;
    map.this = caller;
    map._dataStore = database;
    map.addQuery(qry);
    map.addSchema((sch ?? {}) as SchemaDefinition);
    return map as never;
  },
  getClientRefs: referencesIn,
};

declare module '../core/ui/definition.ts' {
  interface DerivedHelpers<D> {
    DataMap: DataMap<DefinedRow<D>>;
  }
  interface TreeFaults<D> {
    dataMaps: MapFaults<D>;
  }
  interface Helpers {
    DataMap: {
      takes: {
        query: JsonQuery | string;
        /** The columns. */
        p: readonly ColumnDefinition[];
        orderBy: string;
        groupBy: string;
        pageSize: number;
        dataPagingMode: number;
        dataPageSize: number;
        dataPagingPreCount: boolean;
        maxRows: number;
        autoLoad: boolean;
        useWindow: boolean;
        recursive: boolean;
        optimisticLocking: boolean;
        /** The name of the element that stands for one row. It leaves the screen; what held it becomes the list. */
        template: string;
        headerTemplate: string;
        footerTemplate: string;
        /** Elements with the columns that they show: `{ titolo: 'Titolo', 'foto.alt': 'Titolo', 'riga.style.color': 'Colore' }`. */
        fills: Readonly<Record<string, string>>;
        /** Widgets with the columns that they get of all rows, as options or entries: `{ fldTipo: ['Codice', 'Nome'] }`. */
        feeds: Readonly<Record<string, readonly string[]>>;
      };
      becomes: DataMap;
    };
  }
}
