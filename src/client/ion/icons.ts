import { Ion } from './platform.ts';

/** The classes that show an icon of the icon font; a name with a blank in it is a list of classes already. */
export function getIconClass(name?: string): string {
  if (!name) return '';
  if (name.indexOf(' ') > 0) return name;
  const isWhole = /^(md|ios|logo)-/.test(name);
  return isWhole ? `ion-${name}` : `ion-${Ion.platform}-${name}`;
}
