export function sqliteWorker(options?: { minify?: boolean }): Promise<Record<string, string | Uint8Array>>;
