import { reversed, transCmdMap, transPropMap, transStyleMap } from '../../../shared/wire/short-keys.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';

/** Short names back to long ones: commands as they arrive, definitions when their widgets are made. */

type Names = Record<string, string>;
type Bag = Record<string, unknown>;

/** Long names by their short ones. */
export const commands = reversed(transCmdMap);
export const properties = reversed(transPropMap);
export const styles = reversed(transStyleMap);

export function expandCommands(list: UiCommand[]): void {
  for (const command of list) {
    const long = command.id && Object.hasOwn(commands, command.id) ? commands[command.id] : undefined;
    if (!long) continue;
    command.id = long;
    if (long === 'updateElement') expandProperties(command.cnt as Bag);
  }
}

/** Gives properties their long names, in place, and those of a style too. Their order stays: they are applied in it. */
export function expandProperties(bag: Bag): void {
  expandNames(bag, properties);
  const { style } = bag;
  if (typeof style === 'object' && style) expandNames(style as Bag, styles);
}

export function expandNames(bag: Bag, names: Names): void {
  const entries = Object.entries(bag);
  if (!entries.some(([name]) => Object.hasOwn(names, name))) return;
  for (const [name, value] of entries) {
    delete bag[name];
    bag[Object.hasOwn(names, name) ? names[name]! : name] = value;
  }
}
