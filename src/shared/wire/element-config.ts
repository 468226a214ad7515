/**
 * How the tree of a screen reaches the client: inside "openView" and "insertBefore". Properties travel under the short
 * names of short-keys.ts, everything else under its own.
 */
export interface ElementConfig {
  id: string;
  /** The design id; elements copied for the rows of a list share it. */
  pid?: string;
  /** The widget class. */
  c?: string;
  s?: Record<string, unknown>;
  children?: (ElementConfig | ViewConfig)[];
  /** The events that somebody listens to, as "onClick". */
  events?: string[];
  /** Animation definitions, each as JSON text. */
  animations?: string[];
  [property: string]: unknown;
}

export interface ViewConfig {
  id: string;
  type: 'view';
  req: Requirements;
  elements: (ElementConfig | ViewConfig)[];
  options?: ViewOptions;
}

/** What a screen needs loaded before it can be built: address to type and label. */
export type Requirements = Record<string, Requirement>;

export interface Requirement {
  /** "jc" a script, "cs" and "fo" a style sheet, "svg" a file of symbols. */
  type: 'jc' | 'cs' | 'fo' | 'svg';
  name: string;
}

/** How a view shows itself; the popup's host reads all but `mode`. */
export interface ViewOptions {
  mode?: string;
  modal?: boolean;
  position?: unknown;
  autoclose?: boolean;
  timeout?: number;
  ref?: Record<string, unknown>;
  extcls?: string;
  width?: number | string;
  height?: number | string;
}

/** The content of "insertBefore": without `sib` the child goes last. */
export interface Insertion {
  child: ElementConfig | ViewConfig;
  sib?: string;
  id?: string;
}
