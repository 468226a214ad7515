/** Where dragged and resized nodes are: a translation, kept in attributes of the node. */

export interface Point {
  x: number;
  y: number;
}

const numberOf = (text: string | undefined): number => Number.parseFloat(text ?? '') || 0;

const translationOf = ({ dataset }: HTMLElement): Point => ({
  x: numberOf(dataset['x']),
  y: numberOf(dataset['y']),
});

export const cornerOf = (node: HTMLElement): Point => {
  const { left: x, top: y } = node.getBoundingClientRect();
  return { x, y };
};

export function moveBy(node: HTMLElement, dx: number, dy: number): void {
  const { x, y } = translationOf(node);
  Object.assign(node.dataset, { x: x + dx, y: y + dy });
  node.style.transform = `translate(${x + dx}px, ${y + dy}px)`;
}

/** Puts the node's top left corner on a point of the window. */
export function moveTo(node: HTMLElement, point: Point): void {
  const corner = cornerOf(node);
  moveBy(node, point.x - corner.x, point.y - corner.y);
}
