import type { BSCommon } from '../../shared/widgets/bs/common.ts';
import type { Element, PropertySet } from '../runtime/element/element.ts';
import { later, owned } from '../runtime/element/owned.ts';
import { setClasses } from '../runtime/element/properties.ts';
import { Client } from '../runtime/namespace.ts';
import { encodedId } from '../runtime/page-ids.ts';
import { isNew, takeFields, wordsOf, type Look } from '../ui/class-words.ts';
import { closeHint, endHint, hasHint, setHintOption, startHint, type Hint } from './kit.ts';
import { placeOf, type Place } from './place.ts';

/** What the kit reads of a hint: a text, or a record of its options. */
function optionsOf(hint: Hint, given: unknown): Record<string, string> {
  const isRecord = typeof given === 'object' && given !== null;
  if (!isRecord) return { [hint === 'tooltip' ? 'original-title' : 'content']: String(given ?? '') };
  const options = Object.fromEntries(
    Object.entries(given).map(([name, value]) => [name, String(value ?? '')]),
  );
  const { title } = options;
  // A popover's title does without: the text of a tooltip at the same node would go with it.
  return hint === 'tooltip' && title !== undefined ? { ...options, 'original-title': title } : options;
}

const hints = ['tooltip', 'popover'] as const;

/** What ends the hints of widgets. */
const ends: Record<Hint, WeakMap<Element, () => void>> = { tooltip: new WeakMap(), popover: new WeakMap() };

/** The kit takes the options of a hint only when it begins, so each update begins another one. */
function setHint(widget: Element, hint: Hint, given: unknown): void {
  ends[hint].get(widget)?.();
  ends[hint].delete(widget);
  const options = optionsOf(hint, given);
  if (hint === 'tooltip') widget.domObj.title = options['original-title'] ?? '';
  if (!Object.values(options).some(Boolean)) return;
  for (const [name, text] of Object.entries(options)) setHintOption(widget.domObj, name, text);
  const end = owned(widget, () => {
    endHint(widget.domObj, hint);
    for (const name in options) setHintOption(widget.domObj, name);
  });
  ends[hint].set(widget, end);
  show(widget, hint);
}

/** Takes the properties that all widgets of the family have. While a screen is designed, tooltips are the base's. */
function updateElement(set: PropertySet, widget: Element): void {
  if (Client.mainFrame.isEditing()) {
    delete set['popover']; // browsers have a property of that name, which hides the node
    return;
  }
  for (const hint of hints) {
    if (hint in set) setHint(widget, hint, set[hint]);
    delete set[hint];
  }
  if (set['visible'] === false) for (const hint of hints) closeHint(widget.domObj, hint);
}

/** By then the widget is in the page. The kit puts hints beside the node, where they would stay. */
function show(widget: Element, hint: Hint): void {
  later(widget, 10, () => {
    if (ends[hint].has(widget)) startHint(widget.domObj, hint);
  });
}

/** For a widget that gets another page node: what the kit shows at the old one goes on at the new one. */
export function withHints(widget: Element, replace: () => void): void {
  const old = widget.domObj;
  const shown = hints.filter((hint) => hasHint(old, hint));
  replace();
  if (widget.domObj === old) return;
  for (const hint of shown) {
    endHint(old, hint);
    show(widget, hint);
  }
}

/** What scripts that come later find as `BSHelper` of `Client`. Widgets of the family import the functions themselves. */
export const BSHelper = { updateElement };
Client['BSHelper'] = BSHelper;

/**
 * Takes a widget's own properties and makes its classes anew when they follow one of them; then it is true. The rest is
 * the base's. The classes stand at the widget's own node, or at another one.
 */
export function applyLook<P extends BSCommon>(
  widget: Element,
  set: PropertySet,
  look: Look<P, Place>,
  node?: HTMLElement,
): boolean {
  widget.purgeMyProp(set);
  const first = isNew(widget);
  updateElement(set, widget);
  const changed = takeFields(widget, set, ['className', ...(look.styling ?? [])]);
  takeFields(widget, set, look.kept);
  if (!first && !changed) return false;
  const fields = widget as unknown as Partial<P>;
  const { domObj, foreignClasses } = widget;
  const classes = `${wordsOf(look, fields, placeOf(widget))} ${fields.className || ''}`.trim();
  setClasses({ domObj: node ?? domObj, foreignClasses }, classes);
  return true;
}

/** A class with the looks of the family; the rest is as its base has it. */
export function styled<B extends typeof Element, P extends BSCommon>(base: B, look: Look<P, Place>): B {
  class Styled extends (base as typeof Element) {
    override updateElement(set: PropertySet): void {
      applyLook(this, set, look);
      super.updateElement(set);
    }
  }
  return Styled as unknown as B;
}

/** The id of a node that the kit's markup may name. The widget gives it anew when the editor comes or goes. */
export const kitId = (id: string): string => (Client.mainFrame.isEditing() ? encodedId(id) : id);

/** How the kit's markup names a node. The kit looks for this text as it stands, so only what has to be is escaped. */
export const naming = (id: string): string => `#${/^[\w-]+$/.test(id) ? id : CSS.escape(id)}`;
