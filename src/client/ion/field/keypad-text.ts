import type { Limits } from '../../base/input/number-repair.ts';

/** What the keys of a number field do to its text. */

/** In the order in which they stand, four to a row. "±" is the sign; the other two signs are steps up and down. */
export const padKeys = '1 2 3 C 4 5 6 + 7 8 9 - ± 0 . ='.split(' ');

const decimalsOf = (text: string): number => /\.(\d+)$/.exec(text)?.[1]!.length ?? 0;

function step(text: string, size: string, direction: 1 | -1): string {
  const by = Number.parseFloat(size) ? size : '1';
  const sum = Number.parseFloat(text) + direction * Number.parseFloat(by);
  // The arithmetic leaves more decimals than either number has.
  return Number.isNaN(sum) ? '0' : String(Number(sum.toFixed(Math.max(decimalsOf(text), decimalsOf(by)))));
}

function type(text: string, key: string, { step: size }: Limits): string {
  switch (key) {
    case 'C':
      return text.slice(0, -1);
    case '+':
      return step(text, size, 1);
    case '-':
      return step(text, size, -1);
    case '±':
      return text.startsWith('-') ? text.slice(1) : `-${text}`;
    default:
      return key === '.' && text.includes(key) ? text : text + key;
  }
}

/** The text after a key, held between the limits. */
export function pressKey(text: string, key: string, limits: Limits): string {
  let typed = type(text, key, limits);
  if (Number.parseFloat(typed) > Number.parseFloat(limits.max)) typed = limits.max;
  if (Number.parseFloat(typed) < Number.parseFloat(limits.min)) typed = limits.min;
  return typed.length > 1 && typed.startsWith('0') ? typed.slice(1) : typed;
}

const physical: Record<string, string> = {
  ',': '.',
  '-': '±',
  Backspace: 'C',
  Delete: 'C',
  '+': '+',
  ArrowUp: '+',
  ArrowDown: '-',
};

/** The key that a key of a keyboard stands for, if one does. */
export function padKeyOf(key: string): string | undefined {
  return /^[\d.]$/.test(key) ? key : physical[key];
}
