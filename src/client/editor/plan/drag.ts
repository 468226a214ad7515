import { appContainer } from '../../runtime/namespace.ts';
import { editedId, elementId } from '../../runtime/page-ids.ts';
import { modifiersOf } from '../messages.ts';
import { clearClasses } from '../nodes.ts';
import type { ViewEdit } from '../view-edit.ts';
import {
  sideId,
  sideNames,
  sideOf,
  zoneAttribute,
  zoneOf,
  type AcceptedTargets,
  type Side,
} from './targets.ts';

/**
 * Widgets, and parts of widgets, are dragged onto the targets of a planned screen, from the page or from the environment.
 * The environment hears of each drop and sends the screen anew.
 */

/** What a drag carries. While it goes on, only these names can be read. */
const formats = {
  widget: 'rootwidgetdrag',
  part: 'secondarywidgetdrag',
  isInPage: 'alreadypresentsubwidget',
};

const mainTarget = 'main_plan_drop_target';
const accepts = 'plan_accept_drop';
const isOver = 'drop_target_active';

/** The targets that take a widget, as the environment knows them. */
export interface PlanDragOptions {
  showMainDropTarget?: boolean;
  dropTarget?: ({ id: string } & AcceptedTargets)[];
}

export function startMainPlanDrag({ showMainDropTarget, dropTarget = [] }: PlanDragOptions = {}): void {
  const accept = (id: string): void => document.getElementById(id)?.classList.add(accepts);
  appContainer().classList.add('plan-drag');
  if (showMainDropTarget) accept(mainTarget);
  for (const { id, self, ...taken } of dropTarget) {
    for (const [side, name] of Object.entries(sideNames)) if (taken[name]) accept(sideId(side as Side, id));
    if (self) accept(editedId(id));
  }
}

export const startSubPlanDrag = (): void => appContainer().classList.add('sub-plan-drag');

export function endPlanDrag(editor: ViewEdit): void {
  appContainer().classList.remove('plan-drag', 'sub-plan-drag');
  clearClasses(accepts, isOver);
  editor.planSubDragContext = undefined;
}

const isPart = (node: HTMLElement): boolean => Boolean(node.dataset['subwidget']);

export function onPlanDragStart(editor: ViewEdit, event: DragEvent): void {
  const target = event.target as HTMLElement;
  const data = event.dataTransfer!;
  if (target.classList?.contains('plan_drop_target_main')) {
    data.setData(formats.widget, target.id);
    setTimeout(startMainPlanDrag, 15); // some web views cancel a drag whose page changes at once
  } else if (target.dataset?.['subwidget'] !== undefined) {
    data.setData(formats.part, target.id);
    data.setData(formats.isInPage, 'true');
    const around = target.parentElement?.closest<HTMLElement>(
      '[data-subwidget]:not([data-subwidget=""]), [data-widget]:not([data-widget=""])',
    );
    if (around?.getAttribute(zoneAttribute) === 'zone_main') editor.planSubDragContext = around.id;
  }
}

/** Whether the node takes what is dragged. */
function takes(
  { planSubDragContext: context }: ViewEdit,
  target: HTMLElement,
  types: readonly string[],
): boolean {
  const { id, classList } = target;
  if (types.includes(formats.widget)) {
    if (id === mainTarget || sideOf(id)) return true;
    if (id && classList.contains('plan_drop_target_main') && classList.contains(accepts)) return true;
  }
  if (!types.includes(formats.part)) return false;
  if (id && (classList.contains('plan_drop_target_sub') || target.hasAttribute(zoneAttribute))) return true;
  const isSwap = types.includes(formats.isInPage) && context !== undefined && isPart(target);
  return isSwap && target.parentElement?.closest(`#${CSS.escape(context)}`) !== null;
}

export function onPlanDragEnter(editor: ViewEdit, event: DragEvent): boolean {
  const target = event.target as HTMLElement;
  if (!target.classList || !takes(editor, target, event.dataTransfer!.types)) return false;
  event.preventDefault();
  event.dataTransfer!.dropEffect = 'move';
  return true;
}

export function onPlanDragOver(editor: ViewEdit, event: DragEvent): void {
  if (onPlanDragEnter(editor, event)) (event.target as HTMLElement).classList.add(isOver);
}

export const onPlanDragLeave = ({ target }: DragEvent): void =>
  (target as HTMLElement).classList?.remove(isOver);

export function onPlanDrop(editor: ViewEdit, event: DragEvent): void {
  event.preventDefault();
  const target = event.target as HTMLElement;
  const data = event.dataTransfer!;
  const widget = data.getData(formats.widget);
  const part = data.getData(formats.part);
  if (widget && target.classList) dropWidget(editor, target, widget, event);
  else if (part && target.classList) dropPart(editor, target, part, data.types, event);
  endPlanDrag(editor);
}

function dropWidget(editor: ViewEdit, target: HTMLElement, drag: string, ev: DragEvent): void {
  const tell = (drop: string, pos?: string): void =>
    editor.send({ c: 'dropMainWidget', drag, drop, ...(pos && { pos }), ...modifiersOf(ev), ev });
  const beside = sideOf(target.id);
  if (target.id === mainTarget) tell('view');
  else if (beside) {
    if (beside.id !== elementId(drag)) tell(beside.id, beside.side);
  } else if (target.classList.contains('plan_drop_target_main') && target.id !== drag)
    tell(elementId(target.id), 'c');
}

function dropPart(
  editor: ViewEdit,
  target: HTMLElement,
  drag: string,
  types: readonly string[],
  ev: DragEvent,
): void {
  if (target.id === drag) return; // it stays where it is
  const rest = { ...modifiersOf(ev), ev };
  const place = zoneOf(target.id);
  const isSwap =
    types.includes(formats.isInPage) && editor.planSubDragContext !== undefined && isPart(target);
  if (place) editor.send({ c: 'dropSecondaryWidget', drag, drop: place.id, zone: place.zone, ...rest });
  else if (isSwap) editor.send({ c: 'swapSecondaryWidget', drag, drop: target.id, ...rest });
  else if (target.hasAttribute(zoneAttribute)) {
    const zone = target.getAttribute(zoneAttribute)!;
    editor.send({ c: 'dropSecondaryWidget', drag, drop: elementId(target.id), zone, ...rest });
  }
}
