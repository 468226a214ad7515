/** Paths of files and folders, and names that come from outside. */

const resources = '../resources';

/** False when a path climbs above where it starts, or no file system could hold it. */
export function staysInside(path: string): boolean {
  let depth = 0;
  for (const segment of path.split('/')) {
    if (segment === '..') depth--;
    else if (segment && segment !== '.') depth++;
    if (depth < 0) return false;
  }
  return !path.includes('\0');
}

/**
 * The path that a file or folder is about to take, with "/" as separator. One that begins with "../resources" names a
 * resource of the app from outside and is let through.
 */
export function normalizePath(path: string): string {
  const slashed = path.replaceAll('\\', '/');
  const checked = slashed.startsWith(resources) ? slashed.slice(resources.length) : slashed;
  if (!staysInside(checked)) throw new Error(`Invalid path ${slashed}`);
  return slashed;
}

/** The path of an archive's entry below a folder. */
export function pathInside(folder: string, name: string): string {
  const slashed = name.replaceAll('\\', '/');
  if (!staysInside(slashed)) throw new Error('Invalid path');
  return `${folder}/${slashed}`;
}

export const lastSegment = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

/** The path of another name in the same folder. */
export const besidePath = (path: string, name: string): string =>
  path.slice(0, path.lastIndexOf('/') + 1) + name;

/** True for a name that stays in its folder when it is put behind the folder's path. */
export const isPlainName = (name: string): boolean =>
  typeof name === 'string' && name !== '' && name !== '.' && name !== '..' && !/[/\\\0]/.test(name);

/** What follows the last dot of a file's name; nothing for names such as ".profile". */
export function extensionOf(path: string): string {
  const name = path.slice(Math.max(...['\\', '/', ':'].map((mark) => path.lastIndexOf(mark))) + 1);
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot + 1) : '';
}
