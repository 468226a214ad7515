import type { SqlClient, SqlResult } from '../../src/server/database/model/dialect.ts';
import { RemoteDriver } from '../../src/server/database/remote/driver.ts';
import { host, setHost, type Host } from '../../src/server/core/host.ts';
import { fromBase64, toBase64 } from '../../src/shared/bytes.ts';
import type { ConnectorReply, ConnectorRequest } from '../../src/shared/wire/parent-message.ts';

interface Command {
  cmd: string;
  cid: string;
  cbid: string;
  sql: string;
  pars: unknown[];
}

/** Dates leave a connector as texts without a zone. */
function outward(value: unknown): unknown {
  if (value instanceof Date) return value.toISOString().slice(0, -1).replace('T', ' ');
  return value instanceof Uint8Array ? { type: 'buffer', data: toBase64(value) } : value;
}
const inward = (value: any): unknown => (value?.type === 'buffer' ? fromBase64(value.data as string) : value);

function resultOf({ rows, rowsAffected, insertId }: SqlResult): object {
  const cols = Object.keys(rows[0] ?? {});
  return {
    cols,
    rows: rows.map((row) => cols.map((name) => outward(row[name]))),
    rowsAffected,
    insertId,
    times: {},
  };
}

/** A connector, as small as it can be: it runs the commands on connections of its own. */
function connector(connect: () => Promise<SqlClient>): (request: ConnectorRequest) => Promise<void> {
  const open = new Map<string, Promise<SqlClient>>();
  const serve = async ({ cmd, cid, sql, pars }: Command): Promise<unknown> => {
    if (cmd === 'open') open.set(cid, connect());
    const client = await open.get(cid)!;
    if (cmd === 'execute') return resultOf(await client.run(sql, pars.map(inward), false));
    if (cmd === 'close') {
      open.delete(cid);
      return client.release();
    }
    return cmd === 'open' ? undefined : client[cmd as 'begin' | 'commit' | 'rollback']();
  };
  return async ({ data }) => {
    const command = JSON.parse(JSON.stringify(data)) as Command;
    const reply = await serve(command).then(
      (result) => ({ result }),
      ({ message }: Error) => ({ error: message }),
    );
    const answer = { type: 'response', cbid: command.cbid, data: reply };
    RemoteDriver.handleResponse(JSON.parse(JSON.stringify(answer)) as ConnectorReply);
  };
}

/** Lets the parent process know a connector "office" with that database. Gives what ends it. */
export function serveOffice(connect: () => Promise<SqlClient>): () => void {
  const before: Host = host;
  const serve = connector(connect);
  setHost({
    ...before,
    send(message) {
      if (message.type === 'ccm' && message.cnt.conn === 'office') void serve(message.cnt);
    },
  });
  return () => setHost(before);
}
