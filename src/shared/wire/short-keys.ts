/**
 * Short names of what travels most. Commands and "updateElement" contents use them online only, element definitions
 * everywhere. Both sides read these three maps.
 */
export const transCmdMap: Readonly<Record<string, string>> = {
  updateElement: 'ue',
  removeChild: 'rc',
  insertBefore: 'ib',
  loadStyle: 'ls',
  closeView: 'cv',
  openView: 'ov',
};

export const transPropMap: Readonly<Record<string, string>> = {
  value: 'v',
  style: 's',
  visible: 'd',
  name: 'n',
  className: 'cn',
  class: 'c',
  rownum: 'rn',
  innerText: 't',
  innerHTML: 'h',
};

export const transStyleMap: Readonly<Record<string, string>> = {
  background: 'b',
  backgroundColor: 'bc',
  color: 'c',
  fontStyle: 'fs',
};

/** The same map from short to long names. */
export const reversed = (map: Readonly<Record<string, string>>): Record<string, string> =>
  Object.fromEntries(Object.entries(map).map(([long, short]) => [short, long]));

/** A name's short form, or the name itself. */
export const shorten = (map: Readonly<Record<string, string>>, name: string): string =>
  Object.hasOwn(map, name) ? map[name]! : name;
