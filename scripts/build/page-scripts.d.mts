export const loader: string;

export interface PageScript {
  text: string;
  /** Every module that the script and those before it have brought. */
  packed: Set<string>;
  /** The script's own modules by id, readable. */
  modules: Map<string, string>;
  /** The files of packages that it has brought. */
  files: string[];
}

export function pageScript(
  entries: string[],
  options: { given?: Set<string>; first?: string; run?: boolean; minify?: boolean; names?: boolean },
): Promise<PageScript>;
