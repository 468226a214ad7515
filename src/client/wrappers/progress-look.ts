/** How a progress shape shows its value. Pure. */

/** A fraction of the way as text: of 1 in per cent, of up to 10 with a decimal, of more as whole numbers. */
export function shownValue(fraction: number, maxValue: number): string {
  if (maxValue <= 1) return (fraction * 100).toFixed();
  return (fraction * maxValue).toFixed(maxValue <= 10 ? 1 : 0);
}

interface Ends {
  from?: { color: string };
  to?: { color: string };
}

const isColour = (text: string | undefined): text is string => /^#(?:[\da-f]{3}){1,2}$/i.test(text ?? '');

/** The colours of the two ends; the library wants both or none, and could not read any others. */
export function endsOf(fromColor?: string, toColor?: string): Ends {
  const [from, to] = [fromColor, toColor].filter(isColour);
  if (!from) return {};
  return { from: { color: from }, to: { color: to ?? from } };
}
