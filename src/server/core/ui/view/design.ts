import type { Definition, PlainDefinition } from '../definition.ts';

/**
 * What a screen class is built from, made once from its tree. Design ids come from the class's name and the path of names
 * to the element, so nobody invents them, and a derived screen adapts an inherited element by naming the same path.
 */
export interface Design {
  /** The class's own design id. */
  id: string;
  tree: readonly Definition[];
  elements: PlainDefinition[];
  /** Names that stand once in the screen, with the design ids of their elements. */
  names: Map<string, string>;
  /** Design id to events with the names of the methods that handle them. */
  handlers: Map<string, Record<string, string>>;
  /** Path of names to design id. */
  paths: Map<string, string>;
}

/** Properties whose texts people read; their translations are looked up. */
const texts = new Set(['innerText', 'label', 'placeholder', 'title', 'subtitle', 'tooltip', 'alt']);

const noDesign: Pick<Design, 'names' | 'paths'> = { names: new Map(), paths: new Map() };

export function designOf(className: string, tree: readonly Definition[], base?: Design): Design {
  const design: Design = {
    id: className,
    tree,
    elements: [],
    names: new Map((base ?? noDesign).names),
    handlers: new Map(),
    paths: new Map((base ?? noDesign).paths),
  };
  const twice = new Set<string>();
  const read = (definition: PlainDefinition, path: string): PlainDefinition => {
    const { _on, children, child, name, id: given, ...properties } = definition;
    const inherited = base?.paths.get(path);
    const id = given ?? `${className}/${path}`;
    const result: PlainDefinition = inherited ? { id, oid: inherited, _xc: true } : { id };
    for (const [property, value] of Object.entries(properties)) {
      if (texts.has(property) && typeof value === 'string' && value)
        result[`&${property}`] = { t: value, id };
      else result[property] = value;
    }
    const pid = inherited ?? id;
    design.paths.set(path, pid);
    if (_on) design.handlers.set(pid, _on);
    if (name) {
      result.name = name;
      if (!inherited && design.names.has(name)) twice.add(name);
      design.names.set(name, pid);
    }
    if (children) result.children = below(children, path);
    if (child) result.child = { elements: below(child.elements, path) };
    return result;
  };
  const below = (definitions: PlainDefinition[], path: string): PlainDefinition[] =>
    definitions.map((definition, i) => read(definition, `${path}${path && '/'}${definition.name ?? i}`));
  design.elements = below(tree as unknown as PlainDefinition[], '');
  for (const name of twice) design.names.delete(name);
  return design;
}
