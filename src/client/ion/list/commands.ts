import type { SwipeCommand } from '../../../shared/widgets/ion/list.ts';

/** The commands beside a row, as the screens write them. */

export type CommandStyle = string | Record<string, string>;

export interface Command {
  icon?: string | undefined;
  text: string;
  code?: unknown;
  style: CommandStyle;
}

export const readCommand = (given: SwipeCommand): Command => ({
  icon: given.src ?? given.img ?? given.icon,
  text: given.n ?? given.name ?? given.label ?? '',
  code: given.v ?? given.code ?? given.cmd,
  style: given.s ?? given.style ?? given.class ?? given.cls ?? given.className ?? '',
});

/** Style declarations; anything else is a list of words. */
export const isDeclaration = (style: CommandStyle): boolean =>
  typeof style !== 'string' || style.indexOf(':') > 0;

const colors = new Set(['primary', 'secondary', 'danger', 'light', 'dark', 'bright', 'vibrant']);

/** The class of the command that a long slide runs. */
export const defaultClass = 'button-expandable';

export const classesOf = (style: string): string[] =>
  style
    .split(/\s+/)
    .filter(Boolean)
    .map((word) => (colors.has(word) ? `button-${word}` : word === 'default' ? defaultClass : word));
