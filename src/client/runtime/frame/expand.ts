import { reversed, transCmdMap, transPropMap, transStyleMap } from '../../../shared/wire/short-keys.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';

/** Short names back to long ones: commands as they arrive, definitions when their widgets are made. */

const commands = reversed(transCmdMap);
const properties = reversed(transPropMap);
const styles = reversed(transStyleMap);

type Bag = Record<string, unknown>;

export const shortKeys = { transCmdMap: commands, transPropMap: properties, transStyleMap: styles };

export function expandCommands(list: UiCommand[]): void {
  for (const command of list) {
    const long = command.id && Object.hasOwn(commands, command.id) ? commands[command.id] : undefined;
    if (!long) continue;
    command.id = long;
    if (long === 'updateElement') expandProperties(command.cnt as Bag);
  }
}

/** Moves the values of short names to the long ones, in place, style entries included. */
export function expandProperties(bag: Bag, map = properties): void {
  for (const short of Object.keys(bag)) {
    if (!Object.hasOwn(map, short)) continue;
    const long = map[short]!;
    bag[long] = bag[short];
    delete bag[short];
    if (long === 'style' && typeof bag[long] === 'object' && bag[long])
      expandProperties(bag[long] as Bag, styles);
  }
}
