/** How wide the edges are at which a node is taken to be moved. */
const edge = 10;

type Zone = 'start' | 'middle' | 'end';

/** Of small nodes a third is edge. */
function zoneOf(offset: number, length: number): Zone {
  const width = Math.min(edge, length / 3);
  if (offset <= width) return 'start';
  return offset >= length - width ? 'end' : 'middle';
}

export interface Place {
  x: number;
  y: number;
  width: number;
  height: number;
  /** The node stands where its style says; it is moved by its middle only. */
  isAbsolute: boolean;
}

/** Whether a press at this place of a node begins to move it: not at its right and lower edges, where it would be resized. */
export function moves({ x, y, width, height, isAbsolute }: Place): boolean {
  const across = zoneOf(x, width);
  const down = zoneOf(y, height);
  if (across === 'middle' && down === 'middle') return true;
  return !isAbsolute && (across === 'start' || down === 'start');
}
