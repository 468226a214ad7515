/** A deep copy of lists, dates and records. Records lose their class; functions are shared. */
export function cloneObject<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Date) return new Date(value) as T;
  if (Array.isArray(value)) return value.map((entry: unknown) => cloneObject(entry)) as T;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, cloneObject(member)])) as T;
}

/** The object that a text holds as JSON; a text without one gives an empty object. */
export function parseObject(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value) as unknown;
  } catch {
    return {};
  }
}
