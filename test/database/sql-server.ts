import net from 'node:net';

/**
 * A stand-in for SQL Server, which speaks as much of its protocol (TDS 7.4) as its client needs: login, batches,
 * statements with parameters, transactions and errors. Answers come from a function.
 */

/** Rows, a number of changed rows, or a failure by its number and text; with some the server ends the transaction. */
export type Answer =
  | Record<string, string | number>[]
  | number
  | { error: [number: number, text: string]; endsTransaction?: boolean };

export interface StandIn {
  readonly port: number;
  /** What came in, in order: statements, and the words BEGIN, COMMIT and ROLLBACK. */
  readonly received: string[];
  close(): void;
}

// ---- Pieces of a message ----

const concat = (parts: readonly Buffer[]): Buffer => Buffer.concat(parts);
const from = (bytes: readonly number[]): Buffer => Buffer.from(bytes);
const sized = (bytes: number, write: (buffer: Buffer) => void): Buffer => {
  const buffer = Buffer.alloc(bytes);
  write(buffer);
  return buffer;
};
const u16 = (value: number): Buffer => sized(2, (buffer) => buffer.writeUInt16LE(value));
const u32 = (value: number): Buffer => sized(4, (buffer) => buffer.writeUInt32LE(value));
const characters = (text: string): Buffer => Buffer.from(text, 'utf16le');
/** A short text behind its length. */
const short = (text: string): Buffer => concat([from([text.length]), characters(text)]);
const token = (kind: number, ...content: Buffer[]): Buffer => {
  const body = concat(content);
  return concat([from([kind]), u16(body.length), body]);
};

const more = 1;
const failed = 2;
const counted = 0x10;
const done = (rows: number, flags = 0, kind = 0xfd): Buffer =>
  sized(13, (buffer) => {
    buffer[0] = kind;
    buffer.writeUInt16LE(counted | flags, 1);
    buffer.writeUInt16LE(0xc1, 3);
    buffer.writeBigUInt64LE(BigInt(rows), 5);
  });

const loginDone = (): Buffer =>
  concat([token(0xad, from([1, 0x74, 0, 0, 4]), short('Stand-in'), from([16, 0, 0, 0])), done(0)]);

/** The beginning or end of a transaction. */
const change = (kind: 8 | 9 | 10, id: Buffer): Buffer =>
  kind === 8
    ? token(0xe3, from([kind, id.length]), id, from([0]))
    : token(0xe3, from([kind, 0, id.length]), id);

const failure = ([number, text]: [number, string]): Buffer =>
  token(
    0xaa,
    u32(number),
    from([1, 16]),
    u16(text.length),
    characters(text),
    short('srv'),
    short(''),
    u32(1),
  );

function table(rows: Record<string, string | number>[]): Buffer {
  const [first = {}] = rows;
  const columns = Object.entries(first).map(([name, value]) => {
    const type =
      typeof value === 'number'
        ? from([0x26, 4])
        : concat([from([0xe7]), u16(8000), from([9, 4, 0xd0, 0, 0x34])]);
    return concat([u32(0), u16(9), type, short(name)]);
  });
  const cell = (value: string | number): Buffer => {
    if (typeof value === 'number')
      return concat([from([4]), sized(4, (buffer) => buffer.writeInt32LE(value))]);
    const text = characters(value);
    return concat([u16(text.length), text]);
  };
  return concat([
    from([0x81]),
    u16(columns.length),
    ...columns,
    ...rows.map((row) => concat([from([0xd1]), ...Object.values(row).map(cell)])),
  ]);
}

/** The statement in a call with parameters: the first one, as a long or a short text. */
function statementIn(call: Buffer): string {
  let at = call.readUInt32LE(0) + 6; // behind the headers, the procedure's number and the options
  at += 2 + call[at]! * 2; // the parameter's name and state
  const longest = call.readUInt16LE(at + 1);
  at += 8;
  if (longest !== 0xffff) return call.toString('utf16le', at + 2, at + 2 + call.readUInt16LE(at));
  at += 8;
  const pieces: Buffer[] = [];
  for (let length = call.readUInt32LE(at); length; length = call.readUInt32LE(at)) {
    pieces.push(call.subarray(at + 4, at + 4 + length));
    at += 4 + length;
  }
  return concat(pieces).toString('utf16le');
}

// ---- The server ----

const packet = 4000;

export async function standIn(answer: (sql: string) => Answer[]): Promise<StandIn> {
  const received: string[] = [];
  const server = net.createServer((socket) => {
    const transaction = Buffer.alloc(8, 1);
    const send = (...parts: Buffer[]): void => {
      const all = concat(parts);
      for (let at = 0; at < all.length; at += packet) {
        const piece = all.subarray(at, at + packet);
        const isLast = at + packet >= all.length;
        socket.write(
          concat([
            from([4, isLast ? 1 : 0, (piece.length + 8) >> 8, (piece.length + 8) & 255, 0, 0, 1, 0]),
            piece,
          ]),
        );
      }
    };
    const run = (sql: string, isCall: boolean): void => {
      received.push(sql);
      const answers = answer(sql);
      const kind = isCall ? 0xff : 0xfd;
      const parts = answers.flatMap((result, i) => {
        const flags = i < answers.length - 1 ? more : 0;
        if (typeof result === 'number') return [done(result, flags, kind)];
        if (Array.isArray(result)) return [table(result), done(result.length, flags, kind)];
        const end = result.endsTransaction ? [change(10, transaction)] : [];
        return [...end, failure(result.error), done(0, flags | failed, kind)];
      });
      send(...parts, ...(isCall ? [from([0x79, 0, 0, 0, 0]), done(0, 0, 0xfe)] : []));
    };
    const manage = (kind: number): void => {
      const [word, event] = ({ 5: ['BEGIN', 8], 7: ['COMMIT', 9], 8: ['ROLLBACK', 10] } as const)[
        kind as 5 | 7 | 8
      ];
      received.push(word);
      send(change(event, transaction), done(0));
    };
    const handle = (kind: number, body: Buffer): void => {
      if (kind === 18) send(from([0, 0, 11, 0, 6, 1, 0, 17, 0, 1, 0xff, 16, 0, 0, 0, 0, 0, 2])); // no encryption
      else if (kind === 16) send(loginDone());
      else if (kind === 3) run(statementIn(body), true);
      else if (kind === 14) manage(body.readUInt16LE(body.readUInt32LE(0)));
      else if (kind === 1) {
        const sql = body.toString('utf16le', body.readUInt32LE(0));
        if (sql.includes('set textsize')) send(done(0)); // the client's own settings
        else run(sql, false);
      }
    };
    let rest: Buffer = Buffer.alloc(0);
    let body: Buffer = Buffer.alloc(0);
    socket.on('error', () => {});
    socket.on('data', (data) => {
      rest = concat([rest, data]);
      while (rest.length >= 8 && rest.length >= rest.readUInt16BE(2)) {
        const length = rest.readUInt16BE(2);
        const [kind, state] = rest as unknown as [number, number];
        body = concat([body, rest.subarray(8, length)]);
        rest = rest.subarray(length);
        if (!(state & 1)) continue;
        const whole = body;
        body = Buffer.alloc(0);
        handle(kind, whole);
      }
    });
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    port: (server.address() as net.AddressInfo).port,
    received,
    close: () => void server.close(),
  };
}
