/** What a chat page asks of an element of the screens, written as "Card.Total.value=12". Pure. */

export type DomOperation =
  | { kind: 'read'; path: string[]; property: string }
  | { kind: 'change'; path: string[]; property: string; value: unknown };

export function readOperation(description: string): DomOperation {
  const path = description.split('.');
  const operation = path.pop()!;
  const sign = operation.includes('=') ? '=' : '(';
  if (!operation.includes(sign)) return { kind: 'read', path, property: operation };
  const [property, value] = operation.split(sign).map((part) => part.trim());
  return { kind: 'change', path, property: property!, value: valueOf(value!) };
}

function valueOf(text: string): unknown {
  if (text === 'true' || text === 'false') return text === 'true';
  return text === '' || Number.isNaN(Number(text)) ? text : Number(text);
}

interface Named {
  name?: string | undefined;
  parent?: Named;
  elements?: Named[];
}

/** The first element of that name, depth first, whose elements above bear the names before it. */
export function findElement<E extends Named>(element: E, path: string[]): E | undefined {
  let above: Named | undefined = element;
  const isIt = [...path].reverse().every((name) => {
    const fits = above?.name === name;
    above = above?.parent;
    return fits;
  });
  if (isIt) return element;
  for (const child of element.elements ?? []) {
    const found = findElement(child as E, path);
    if (found) return found;
  }
  return undefined;
}
