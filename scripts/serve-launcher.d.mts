import type { Server } from 'node:http';

export function serveLauncher(
  port?: number,
  changed?: (address: string) => Promise<string | Uint8Array | undefined>,
  built?: { launcher: string; browser: string },
): Promise<{ origin: string; server: Server }>;
