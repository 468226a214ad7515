import type { Colour } from './colour.ts';

/** Who wants to hear of the colours of a picker, by its topic. */
const listeners = new Map<string, Set<(colour: Colour) => void>>();

/** The result ends it. */
export function subscribe(topic: string, listener: (colour: Colour) => void): () => void {
  const own = listeners.get(topic) ?? new Set();
  listeners.set(topic, own.add(listener));
  return () => {
    own.delete(listener);
    if (!own.size) listeners.delete(topic);
  };
}

export function announce(
  topic: string,
  { r, g, b, a, hue, saturation, value, format, lightness }: Colour,
): void {
  for (const listener of listeners.get(topic) ?? []) {
    listener({ r, g, b, a, hue, saturation, value, format, lightness });
  }
}
