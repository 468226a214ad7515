/** Gives an object keys and passwords that traces, logs and JSON pass over: these list only what can be enumerated. */
export function hide(owner: object, secrets: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(secrets))
    Object.defineProperty(owner, name, { value, writable: true, configurable: true });
}
