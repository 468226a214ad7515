/** Numbers on their way from one value to another, frame by frame: for what a CSS transition can't move. */

export interface Tween {
  from: number;
  to: number;
  /** Milliseconds. */
  duration: number;
  /** "linear", "easeFrom", "easeTo", or "easeIn", "easeOut", "easeInOut" with a power: "easeOutQuart". */
  easing?: string;
  step: (value: number) => void;
  done?: () => void;
}

const powers: Record<string, number> = { Quad: 2, Cubic: 3, Quart: 4, Quint: 5 };

/** The part of the way done after a part of the time. A name that nobody knows counts as "easeOutQuad". */
export function ease(name: string, time: number): number {
  if (name === 'linear') return time;
  if (name === 'easeFrom') return time ** 4;
  if (name === 'easeTo') return time ** 0.25;
  const [, kind, family] = /^ease(In|Out|InOut)(Quad|Cubic|Quart|Quint)$/.exec(name) ?? ['', 'Out', 'Quad'];
  const power = powers[family!]!;
  if (kind === 'In') return time ** power;
  if (kind === 'Out') return 1 - (1 - time) ** power;
  return time < 0.5 ? (2 * time) ** power / 2 : 1 - (2 - 2 * time) ** power / 2;
}

/** Starts on the next frame. The result stops it where it is; `done` is then not called. */
export function tween({ from, to, duration, easing = 'easeOutQuad', step, done }: Tween): () => void {
  const started = performance.now();
  const next = (): void => {
    const time = duration > 0 ? Math.min(1, (performance.now() - started) / duration) : 1;
    if (time < 1) frame = requestAnimationFrame(next);
    step(time < 1 ? from + (to - from) * ease(easing, time) : to);
    if (time === 1) done?.();
  };
  let frame = requestAnimationFrame(next);
  return () => cancelAnimationFrame(frame);
}
