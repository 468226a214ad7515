import type { BSCommon } from '../../shared/widgets/bs/common.ts';
import type { Element } from '../runtime/element/element.ts';
import { isWidget } from '../ui/is-widget.ts';

/** What the classes of a widget follow beside its own fields: what it knows of the widget around it. */
export interface Place {
  /** The kind of group that it stands in. */
  group?: string | undefined;
  /** The group gives all its buttons the same width. */
  justified?: boolean | undefined;
  inListItem?: boolean;
  inBar?: boolean;
  /** It opens the menu that stands beside it. */
  opensMenu?: boolean;
}

interface Around {
  type?: string;
  justified?: boolean;
  hasDropDown?: boolean;
}

/** What stands in a bar stands at its left side, unless the screen says otherwise. */
export const side = ({ className }: Partial<BSCommon>, { inBar }: Place): string | false =>
  inBar === true && !/\bnavbar-(left|right)\b/.test(className || '') && 'navbar-left';

export function placeOf({ parent }: Pick<Element, 'parent'>): Place {
  const { type, justified, hasDropDown } = parent as Around;
  const isIn = (name: string): boolean => isWidget(parent, name);
  if (isIn('BSGroup')) return { group: type, justified };
  return {
    inListItem: isIn('BSListItem'),
    inBar: isIn('BSNavSection'),
    opensMenu: isIn('BSDropDown') || (isIn('BSAddon') && hasDropDown === true),
  };
}
