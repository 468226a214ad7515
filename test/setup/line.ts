import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';

/** A line between a page and its host that can go dead: it swallows everything then, and closes nothing. */
export interface Line {
  port: number;
  isDead: boolean;
  close(): void;
}

export async function openLine(to: number): Promise<Line> {
  const ends = new Set<Socket>();
  const server = createServer((near) => {
    const far = connect(to, 'localhost');
    const carry = (from: Socket, other: Socket): void => {
      ends.add(from);
      let isBroken = false;
      from.on('data', (bytes) => {
        isBroken ||= line.isDead || other.destroyed;
        if (!isBroken) other.write(bytes);
        else if (!line.isDead) from.destroy(); // as soon as it can be told
      });
      from.on('error', () => {});
      from.on('close', () => {
        ends.delete(from);
        if (!line.isDead) other.destroy();
      });
    };
    carry(near, far);
    carry(far, near);
  });
  server.listen(0);
  await once(server, 'listening');
  const line: Line = {
    port: (server.address() as AddressInfo).port,
    isDead: false,
    close() {
      server.close();
      for (const end of ends) end.destroy();
    },
  };
  return line;
}
