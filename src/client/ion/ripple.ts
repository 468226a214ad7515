/** The circle that spreads from where a part of the "md" look was pressed. */

export interface RippleMotion {
  diameter: number;
  /** Milliseconds: it grows for `scale`, and fades for `fade` at the end of that time. */
  scale: number;
  fade: number;
  delay: number;
}

/** @param x where the press was, from the part's corner */
export function rippleMotion(width: number, height: number, x: number, y: number): RippleMotion {
  const reach = 2 * Math.hypot(Math.max(Math.abs(width - x), x), Math.max(Math.abs(height - y), y));
  const radius = Math.sqrt(width + height);
  const scale = Math.max(1600 * Math.sqrt(radius / 300) + 0.5, 260);
  const fade = 0.7 * scale;
  return { diameter: Math.min(Math.max(reach, 64), 240), scale, fade, delay: scale - fade };
}

/** Starts the circle in its node, or starts it again. */
export function playRipple(effect: HTMLElement, part: HTMLElement, { clientX, clientY }: MouseEvent): void {
  const { style } = effect;
  Object.assign(style, {
    left: '-9999px',
    opacity: '',
    transform: 'scale(0.001) translateZ(0px)',
    transition: '',
  });
  const { left, top, width, height } = part.getBoundingClientRect(); // the page takes note of the reset
  const [x, y] = [clientX - left, clientY - top];
  const { diameter, scale, fade, delay } = rippleMotion(width, height, x, y);
  Object.assign(style, {
    width: `${diameter}px`,
    height: `${diameter}px`,
    marginTop: `${-diameter / 2}px`,
    marginLeft: `${-diameter / 2}px`,
    left: `${x}px`,
    top: `${y}px`,
    opacity: '0',
    transform: 'scale(1) translateZ(0px)',
    transition: `transform ${scale}ms,opacity ${fade}ms ${delay}ms`,
  });
}
