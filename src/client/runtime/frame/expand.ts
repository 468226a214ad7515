import { reversed, transCmdMap, transPropMap, transStyleMap } from '../../../shared/wire/short-keys.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';

/**
 * Short names back to long ones: commands as they arrive, definitions when their widgets are made. The records are made
 * anew, in their order: properties are applied in it, and a record from which names were deleted is slow to read.
 */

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
    if (long === 'updateElement') command.cnt = expandProperties(command.cnt as Bag);
  }
}

/** Properties with their long names, and those of a style too. */
export function expandProperties(bag: Bag): Bag {
  const full = expandNames(bag, properties);
  const { style } = full;
  if (typeof style === 'object' && style) full['style'] = expandNames(style as Bag, styles);
  return full;
}

export function expandNames(bag: Bag, names: Names): Bag {
  const full: Bag = {};
  for (const name of Object.keys(bag)) full[Object.hasOwn(names, name) ? names[name]! : name] = bag[name];
  return full;
}
