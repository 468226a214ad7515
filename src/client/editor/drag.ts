import { Container } from '../base/container/container.ts';
import type { Element, Parent } from '../runtime/element/element.ts';
import { Client } from '../runtime/namespace.ts';
import { View } from '../runtime/view.ts';
import { edgeAt, edgeMarks, type DropEdge } from './drop-edge.ts';
import { highlighted, namedNode } from './highlight.ts';
import { modifiersOf, type EditMessage } from './messages.ts';
import { clearClasses, elementOf, getElementObj, zoomOf } from './nodes.ts';
import type { ViewEdit } from './view-edit.ts';

/**
 * Elements are dragged inside the page, and tools and elements come in from the environment. Nothing moves here: the
 * environment hears where something was dropped, and changes the screen.
 */

/** What a drag carries: ids of elements, or a tool. While it goes on, only these names can be read. */
const formats = { elements: 'objid', tool: 'tooldrop' };

const isAbsolute = (node: globalThis.Element): boolean => getComputedStyle(node).position === 'absolute';

const carries = ({ dataTransfer }: DragEvent, format: string): boolean =>
  dataTransfer?.types.includes(format) ?? false;

/** The box that takes what is dropped on an element. */
function containerOf(element: Parent): Container | View {
  let at: Parent | undefined = element;
  while (at && !(at instanceof Container || at instanceof View)) at = at.parent;
  return at!;
}

/** The element or screen whose node this is. */
function ownerOf(node: HTMLElement): Parent | undefined {
  const isScreen = (one: unknown): boolean => one instanceof View && one.domObj === node;
  return elementOf(node) ?? (Object.values(Client.eleMap).find(isScreen) as unknown as View | undefined);
}

// ---- What is dragged ----

export function onDragStart(editor: ViewEdit, event: DragEvent): void {
  if (!editor.editProxy || editor.readOnly) return event.preventDefault();
  const node = getElementObj(event.target);
  if (!node) return;
  const element = elementOf(node);
  if (!element) return event.preventDefault();
  editor.dragged = [element, ...companionsOf(element)];
  const { dataTransfer } = event;
  dataTransfer!.setData(formats.elements, editor.dragged.map(({ id }) => id).join(' '));
  dataTransfer!.setDragImage(node, 0, 0);
}

/** What is selected goes along when it is placed in the same way. */
function companionsOf({ domObj }: Element): Element[] {
  const absolute = isAbsolute(domObj);
  return highlighted().flatMap((node) => {
    const element = elementOf(namedNode(node));
    return element && element.domObj !== domObj && isAbsolute(element.domObj) === absolute ? element : [];
  });
}

// ---- Where it would land ----

export function onDragEnter(editor: ViewEdit, event: DragEvent): void {
  if (!editor.editProxy || editor.readOnly || carries(event, 'Files')) return;
  const node = getElementObj(event.target);
  const owner = node && ownerOf(node);
  if (!owner) return;
  event.preventDefault();
  const isPlaced =
    carries(event, formats.elements) && (editor.dragged ? isAbsolute(editor.dragged[0]!.domObj) : true);
  if (isPlaced) {
    containerOf(owner).domObj.classList.add('drop-over');
    editor.dropEdge = 0;
    return;
  }
  const edge = owner instanceof View ? 0 : edgeUnder(node, event);
  editor.dropEdge = edge;
  node.classList.remove(...Object.values(edgeMarks), 'drop-over');
  node.classList.add(edgeMarks[edge] ?? 'drop-over');
  const { ctr, alt, sht } = modifiersOf(event) as Required<ReturnType<typeof modifiersOf>>;
  event.dataTransfer!.dropEffect = editor.editProxy.isObjectDraggable(
    carries(event, formats.tool) ? 1 : 2,
    owner.id,
    edge,
    editor.dragged?.[0]?.id ?? null,
    ctr,
    alt,
    sht,
  );
}

/** The page's zoom makes boxes larger than their layout says. */
function edgeUnder(node: HTMLElement, { clientX, clientY }: DragEvent): DropEdge {
  const { left, top } = node.getBoundingClientRect();
  const zoom = zoomOf();
  return edgeAt((clientX - left) / zoom, (clientY - top) / zoom, node.offsetWidth, node.offsetHeight);
}

export function onDragLeave(editor: ViewEdit, event?: DragEvent): void {
  getElementObj(event?.target ?? null)?.classList.remove(...Object.values(edgeMarks));
  editor.dropEdge = undefined;
  clearClasses('drop-over');
}

/** Also when it was given up, or let go outside the page: the next drag may come from the environment. */
export function onDragEnd(editor: ViewEdit, event?: DragEvent): void {
  editor.dragged = undefined;
  editor.press = undefined;
  onDragLeave(editor, event);
}

// ---- The drop ----

export function onDrop(editor: ViewEdit, event: DragEvent): void {
  const { dropEdge: op, dragged } = editor;
  if (!editor.editProxy || editor.readOnly || op === undefined) return;
  event.preventDefault();
  const node = getElementObj(event.target);
  const owner = node && ownerOf(node);
  const ids = event.dataTransfer!.getData(formats.elements);
  const toolid = event.dataTransfer!.getData(formats.tool);
  const modifiers = modifiersOf(event);
  if (owner && ids) {
    if (dragged) editor.send(...dragged.flatMap((element) => dropOf(element, owner, dragged, op, event)));
    else editor.send({ c: 'ondrop', dragid: ids, dropid: containerOf(owner).id, op, ...modifiers });
  } else if (owner && toolid) editor.send({ c: 'ontooldrop', toolid, dropid: owner.id, op, ...modifiers });
  onDragEnd(editor, event);
}

function dropOf(
  element: Element,
  onto: Parent,
  dragged: Element[],
  op: DropEdge,
  event: DragEvent,
): EditMessage[] {
  const modifiers = modifiersOf(event);
  const { id: dragid } = element;
  const container = containerOf(onto);
  const isPlaced = (container as Container).layout === 'absolute' || isAbsolute(dragged[0]!.domObj);
  if (!isPlaced) return [{ c: 'ondrop', dragid, dropid: onto.id, op, ...modifiers }];
  const { left, top } = container.domObj.getBoundingClientRect();
  const place = { l: `${event.clientX - left}px`, t: `${event.clientY - top}px` };
  const resized: EditMessage = { c: 'resize', rsid: dragid, ...place, ...modifiers };
  return containerOf(element) === container
    ? [resized]
    : [{ c: 'ondrop', dragid, dropid: container.id, op, ...modifiers }, resized];
}
