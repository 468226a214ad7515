/** Makes a number of what the user types into a number field: pure text work, without a page. */

/** As the field has them: texts that may be empty. */
export interface Limits {
  step: string;
  min: string;
  max: string;
}

/** Below this, a difference comes from the arithmetic. */
const tolerance = 0.000001;

const isSeparator = (character: string): boolean => character === '.' || character === ',';

/** The decimals that a step leaves room for: 2 for 0.01, 1 for 0.25. */
function decimalsOf(step: string): number {
  if (step.toLowerCase() === 'any') return Infinity;
  const size = Math.abs(Number.parseFloat(step));
  return size ? Math.ceil(-Math.log10(size) - tolerance) : 0;
}

/** The points that part thousands: 1.700 is a whole number, while 1.70 as a price is not. */
const thousands = { whole: /[.,](?=\d{3}(?!\d))/g, decimal: /[.,](?=\d{3}[.,])/g };

/** What ends so may go on: in a whole number, three digits behind a point make thousands of the rest. */
const unfinished = { whole: /-$|[.,]\d{0,2}$/, decimal: /[-.,]$/ };

/** The text as it should read, or nothing while the user is still in the middle of a number. */
export function repairNumber(text: string, { step, min, max }: Limits, isDone = false): string | undefined {
  const allowed = decimalsOf(step);
  const kind = allowed > 0 ? 'decimal' : 'whole';
  if (!isDone && unfinished[kind].test(text)) return undefined;
  const { kept, decimals } = keepNumber(text.replace(thousands[kind], ''), allowed);
  const repaired = decimals ? snap(kept, Number.parseFloat(step), allowed) : kept;
  const number = Number.parseFloat(repaired);
  if (number < Number.parseFloat(min)) return min;
  if (number > Number.parseFloat(max)) return max;
  return repaired;
}

/** Drops every character that has no place in a number with so many decimals. */
function keepNumber(text: string, allowed: number): { kept: string; decimals: number } {
  let kept = '';
  let decimals = 0;
  let isFraction = false;
  for (const [place, character] of text.split('').entries()) {
    if (isSeparator(character)) {
      if (!isFraction && allowed > 0) kept += '.';
      isFraction ||= allowed > 0 || /\d/.test(kept); // "ca. 30" is 30
    } else if (character === '-' && place === 0) kept += character;
    else if (/\d/.test(character) && !(isFraction && decimals >= allowed)) {
      kept += character;
      if (isFraction) decimals++;
    }
  }
  return { kept, decimals };
}

/** The nearest step towards zero. */
function snap(text: string, step: number, decimals: number): string {
  const number = Number(text);
  const rest = Math.abs(number % step);
  const isOnStep = rest <= tolerance || Math.abs(rest - step) <= tolerance;
  return isOnStep || !step ? text : (number - (number % step)).toFixed(decimals);
}
