/** True for an object that is no list, as JSON has them. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** How many objects and lists something holds that has travelled as JSON; itself included. */
export function countObjects(value: unknown): number {
  const found = [value];
  for (const one of found) {
    for (const inner of Object.values(Object(one) as object))
      if (typeof inner === 'object' && inner) found.push(inner);
  }
  return found.length;
}
