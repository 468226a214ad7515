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
      let isLost = false; // what was swallowed is missing for good, so nothing that follows makes sense
      from.on('data', (bytes) => {
        isLost ||= line.isDead;
        if (!isLost) other.write(bytes);
      });
      from.on('error', () => other.destroy());
      from.on('close', () => {
        ends.delete(from);
        if (!isLost && !line.isDead) other.destroy();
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
