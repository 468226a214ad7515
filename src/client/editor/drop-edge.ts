/** Where a drop lands: at an edge of the node under the pointer, or inside it. */
export type DropEdge = -2 | -1 | 0 | 1 | 2;

/** The marks that show it; inside a node there is a mark of its own. */
export const edgeMarks: Partial<Record<DropEdge, string>> = {
  [-2]: 'drop-left',
  2: 'drop-right',
  [-1]: 'drop-top',
  1: 'drop-bottom',
};

/** Of small nodes a third is edge. The sides come before the top and the bottom. */
export function edgeAt(x: number, y: number, width: number, height: number): DropEdge {
  const across = Math.min(10, width / 3);
  const down = Math.min(10, height / 3);
  if (x < across) return -2;
  if (x > width - across) return 2;
  if (y < down) return -1;
  return y > height - down ? 1 : 0;
}
