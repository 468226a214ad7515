import type { Resumer } from '../../src/shared/coroutine.ts';
import '../../src/plugins/sqlite/phone.ts';
import { nativeStore } from '../../src/server/database/drivers/sqlite/native-store.ts';
import type { OpenStore } from '../../src/server/database/drivers/sqlite/pool.ts';
import { lend } from '../../src/web/phone/host.ts';
import { PhoneApp } from './phone-app.ts';
import { startEngine } from './sqlite-engine.ts';

/** A phone's own databases, which its server side reaches through the launcher's plugin. */
export async function phoneStore(): Promise<OpenStore> {
  const engine = await startEngine();
  lend({
    sqlite: {
      async open(name) {
        engine.open(name);
        return {
          async query(sql, parameters) {
            const { rows, rowsAffected } = engine.run(name, sql, parameters);
            return { rows, affectedRows: rowsAffected! };
          },
          close: async () => engine.close(name),
        };
      },
      remove: async () => {},
    },
  });
  const app = new PhoneApp();
  const ask = async (method: string, params: object, done: Resumer<any>): Promise<void> => {
    const { result, error } = await app.ask('sqlite', method, params);
    done(result, error);
  };
  return nativeStore({
    openDatabase: (name, done) => void ask('openDatabase', { name }, done),
    query(id, sql, params, done) {
      if (done) void ask('query', { id, sql, params }, done);
      else app.tell('sqlite', 'query', { id, sql, params });
    },
    closeDatabase: (id, done) => void ask('closeDatabase', { id }, done),
  });
}
