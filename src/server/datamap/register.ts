import type { Session } from '../core/session/session.ts';
import { defineChildKind } from '../core/ui/element/build.ts';
import type { View } from '../core/ui/view.ts';
import { Database } from '../database/database.ts';
import type { JsonQuery } from '../database/model/query.ts';
import type { ColumnDefinition } from './columns.ts';
import { DataMap } from './datamap.ts';
import { referencesIn } from './references.ts';
import type { SchemaDefinition } from './schema.ts';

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
      };
      becomes: DataMap;
    };
  }
}
