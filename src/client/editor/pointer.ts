import { Container } from '../base/container/container.ts';
import { Element } from '../runtime/element/element.ts';
import { appContainer, Client } from '../runtime/namespace.ts';
import { highlighted, hilightObj, namedNode, unmark } from './highlight.ts';
import { boxBetween, holds, type Box, type Point } from './lasso.ts';
import { modifiersOf, pointedBy } from './messages.ts';
import { elementOf, getElementObj, zoomOf } from './nodes.ts';
import type { ViewEdit } from './view-edit.ts';
import { moves } from './zones.ts';

/** Presses, clicks and moves over a screen that is designed, and the rectangle that selects what lies in it. */

/** From a press to its release. */
export interface Press {
  button: number;
  at: Point;
  /** The pressed element was selected already. */
  wasSelected: boolean;
  lasso?: Lasso;
}

interface Captured {
  element: Element;
  box: Box;
  wasHighlighted: boolean;
  /** Whether its mark shows; unknown when the press has taken that away. */
  shows: boolean | undefined;
}

/** All is measured once, at the press. */
interface Lasso {
  captured: Captured[];
  /** How far the page had scrolled. */
  scroll: Point;
  rectangle?: HTMLElement;
}

/** A finger or mouse that moves less than this has clicked. */
const clickWidth = 2;

const scrollOf = ({ scrollLeft, scrollTop }: globalThis.Element): Point => ({ x: scrollLeft, y: scrollTop });
const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX, y: clientY });

/** The environment draws a frame of this id around what is selected. */
const isSelected = (element: Element): boolean => document.getElementById(`hlo-${element.id}`) !== null;

export function onMouseDown(editor: ViewEdit, event: MouseEvent): void {
  if (!editor.editProxy) return;
  const node = getElementObj(event.target);
  const element = elementOf(node);
  const press: Press = {
    button: event.button,
    at: pointOf(event),
    wasSelected: element !== undefined && isSelected(element),
  };
  editor.press = press;
  const isDragged = element !== undefined && node!.draggable;
  const isDesigned = editor.mode === 'edit'; // otherwise the app itself takes the press, too
  if (element && !isDragged && isDesigned) {
    event.preventDefault();
    event.stopPropagation();
  }
  if (element && !(isDragged && press.wasSelected) && !waitsForClick(element, node!)) {
    const { id } = element;
    const { button } = event;
    editor.send({ c: 'mouseDown', id, ...modifiersOf(event), button, ...pointedBy(event) });
  }
  if (!isDragged && event.button === 0 && !editor.readOnly && isDesigned) startLasso(press, event);
}

/** Whoever presses a container may want to draw a rectangle in it. */
const waitsForClick = (element: Element, { style }: HTMLElement): boolean =>
  element instanceof Container && (style.cursor === '' || style.cursor === 'move');

/** Without an event, the button was released outside the page. */
export function onMouseUp(editor: ViewEdit, event?: MouseEvent): void {
  const { press } = editor;
  if (event && press && isClick(press, event)) click(editor, press, event);
  editor.press = undefined;
  if (press?.lasso) {
    press.lasso.rectangle?.remove();
    const { alt, sht } = event ? modifiersOf(event) : {};
    const { button } = press;
    const ids = highlighted().map((node) => namedNode(node).id);
    editor.send(...ids.map((id, at) => ({ c: 'mouseDown' as const, id, alt, ctr: at > 0, sht, button })));
    if ((event?.target as HTMLElement | undefined)?.id === 'device-ui')
      Object.assign(Client.mainFrame.device, { stopRotation: true });
  }
  if (event) editor.send({ c: 'mouseUp', ...modifiersOf(event), btn: event.button });
}

const isClick = ({ button, at }: Press, { clientX, clientY }: MouseEvent): boolean =>
  button === 0 && Math.abs(clientX - at.x) < clickWidth && Math.abs(clientY - at.y) < clickWidth;

function click(editor: ViewEdit, { wasSelected }: Press, event: MouseEvent): void {
  const { alt, ctr, sht } = modifiersOf(event);
  if (event.target === appContainer()) return editor.send({ c: 'viewSelect', id: '', alt, ctr: false, sht });
  const node = getElementObj(event.target);
  if (!node) return editor.send({ c: 'deselect', id: '', alt, ctr: false, sht });
  const element = elementOf(node);
  if (element && !wasSelected) editor.send({ c: 'mouseDown', id: element.id, alt, ctr, sht, button: 0 });
}

// ---- The rectangle ----

function startLasso(press: Press, event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
  (event.target as HTMLElement).focus?.();
  const keeps = event.ctrlKey || event.metaKey;
  const captured: Captured[] = [];
  for (const element of Object.values(Client.eleMap)) {
    if (!(element instanceof Element) || !element.domObj) continue;
    const box = element.domObj.getBoundingClientRect();
    if (!box.width && !box.height) continue; // what is hidden lies in no rectangle
    const wasHighlighted = element.hilighted === true;
    captured.push({
      element,
      box,
      wasHighlighted,
      shows: wasHighlighted && !keeps ? undefined : wasHighlighted,
    });
  }
  press.lasso = { captured, scroll: scrollOf(document.body) };
  if (!keeps) unmark();
}

function draw({ at }: Press, lasso: Lasso, event: MouseEvent): void {
  const zoom = zoomOf();
  const scroll = scrollOf(document.body);
  const box = boxBetween(at, pointOf(event));
  if (!lasso.rectangle) {
    lasso.rectangle = document.createElement('div');
    lasso.rectangle.className = 'rectSelection';
    document.body.append(lasso.rectangle);
  }
  Object.assign(lasso.rectangle.style, {
    left: `${(box.left + scroll.x) / zoom}px`,
    top: `${(box.top + scroll.y) / zoom}px`,
    width: `${(box.right - box.left) / zoom}px`,
    height: `${(box.bottom - box.top) / zoom}px`,
  });
  const scrolled = { x: scroll.x - lasso.scroll.x, y: scroll.y - lasso.scroll.y };
  const keeps = event.ctrlKey || event.metaKey;
  for (const one of lasso.captured) {
    const isIn = holds(box, one.box, scrolled) || (keeps && one.wasHighlighted);
    if (isIn !== one.shows) hilightObj(one.element, isIn);
    one.shows = isIn;
  }
}

// ---- Moves without a press ----

export function onMouseMove(editor: ViewEdit, event: MouseEvent): void {
  editor.send({ c: 'mouseMove', ...modifiersOf(event), pageX: event.pageX, ...pointedBy(event) });
  const { press } = editor;
  if (press?.lasso) draw(press, press.lasso, event);
  else if (!press && !editor.readOnly) offerMove(event);
}

/** A node is dragged by the places where a press takes it along. */
function offerMove(event: MouseEvent): void {
  const node = getElementObj(event.target);
  if (!node || node === appContainer()) return;
  const { display, position } = getComputedStyle(node);
  const zoom = zoomOf();
  const canMove =
    !(elementOf(node) instanceof Container) &&
    (display === 'inline' ||
      moves({
        x: event.offsetX / zoom,
        y: event.offsetY / zoom,
        width: node.offsetWidth,
        height: node.offsetHeight,
        isAbsolute: position === 'absolute',
      }));
  node.style.cursor = canMove ? 'move' : '';
  node.draggable = canMove;
}

export const onMouseOver = ({ target }: MouseEvent): void =>
  getElementObj(target)?.classList.add('overHilight');

export function onMouseOut({ target }: Pick<MouseEvent, 'target'>): void {
  const node = getElementObj(target);
  if (!node) return;
  node.removeAttribute('draggable');
  node.style.cursor = '';
  node.classList.remove('overHilight');
}
