import type { Element } from '../../runtime/element/element.ts';
import { Client } from '../../runtime/namespace.ts';

/** The boxes around and in a widget onto which others are dropped while a screen is planned. */

/** By the letter that stands for the side in ids and messages. */
const sides = { u: 'up', l: 'left', r: 'right', d: 'down' } as const;
export type Side = keyof typeof sides;

/** The sides that take a widget, and whether the widget itself takes one. */
export interface AcceptedTargets {
  top?: boolean;
  left?: boolean;
  right?: boolean;
  bottom?: boolean;
  self?: boolean;
}
export const sideNames = { u: 'top', l: 'left', r: 'right', d: 'bottom' } as const;

const sideStart = 'pl_d_';
export const sideId = (side: Side, id: string): string => `${sideStart}${side}_${id}`;

/** Side and element that a target's id names. */
export function sideOf(pageId: string): { side: Side; id: string } | undefined {
  if (!pageId.startsWith(sideStart)) return undefined;
  return { side: pageId[sideStart.length] as Side, id: pageId.slice(sideStart.length + 2) };
}

function box(className: string, id = ''): HTMLElement {
  const node = document.createElement('div');
  node.className = className;
  if (id) node.id = id;
  return node;
}

/** Puts targets around the element, and marks it as one; once. */
export function createDropTargets(element: Element & { layout?: string }): void {
  if (!Client.mainFrame.isPlanning() || element.planExtObj) return;
  const { domObj, id, layout } = element;
  const accepted = element.acceptedDropTargets as AcceptedTargets | undefined;
  const sidesTaken = (Object.keys(sides) as Side[]).filter((side) => !accepted || accepted[sideNames[side]]);
  if (!accepted || sidesTaken.some((side) => accepted[sideNames[side]] === true)) {
    const around = box('plan_drop_target_parent');
    element.planExtObj = around;
    if (domObj.parentNode) domObj.replaceWith(around);
    const target = (side: Side): HTMLElement[] =>
      sidesTaken.includes(side) ? [box(`plan_drop_target_${sides[side]}`, sideId(side, id))] : [];
    around.append(...target('u'), ...target('l'), domObj, ...target('r'), ...target('d'));
    if (layout === 'horizontal' || layout === 'vertical') domObj.classList.add('plan_layout_container');
  }
  if (!accepted || accepted.self) {
    const isWidget = element.widgetLevel === 1;
    domObj.classList.add(isWidget ? 'plan_drop_target_main' : 'plan_drop_target_main_layout');
    if (isWidget) domObj.draggable = true;
  }
  if (element.widgetLevel === 1 && getComputedStyle(domObj).position === 'static')
    domObj.style.position = 'relative';
}

/** A place in a widget that takes a part of it; one entry may stand for the widget itself. */
interface DropZone {
  id: string;
  self?: boolean;
  tag?: string;
  class?: string;
  style?: Record<string, string>;
}

/** Says at a widget's node that it takes parts itself, and for which zone. */
export const zoneAttribute = 'plan_drop_target_sub_main';

const zoneId = (zone: string, id: string): string => `sdr_${zone}___${id}`;

/** Zone and element that the id of a zone's box names. */
export function zoneOf(pageId: string): { zone: string; id: string } | undefined {
  const [, zone, id] = /^sdr_(.*?)___(.*)$/s.exec(pageId) ?? [];
  return zone === undefined ? undefined : { zone, id: id! };
}

export function createDropZones({ domObj, id, planDropZones }: Element): void {
  if (!planDropZones) return;
  for (const old of domObj.querySelectorAll(':scope > .plan_drop_target_sub')) old.remove();
  domObj.removeAttribute(zoneAttribute);
  for (const zone of planDropZones as DropZone[]) {
    if (zone.self) {
      domObj.setAttribute(zoneAttribute, zone.id || 'zone_main');
      continue;
    }
    const node = document.createElement(zone.tag || 'div');
    node.id = zoneId(zone.id, id);
    node.className = `plan_drop_target_sub ${zone.class ?? ''}`.trim();
    Object.assign(node.style, zone.style);
    domObj.append(node);
  }
}
