import interact from 'interactjs';
import type {
  Interactable as Properties,
  InteractableOperations,
} from '../../../shared/widgets/wrappers/interactable.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { libraryOptions } from '../../ui/library-options.ts';
import { listen, owned } from '../../runtime/element/owned.ts';
import { eventOf } from '../../ui/report.ts';
import { dragOptions, dropOptions, resizeOptions, type Given } from './options.ts';
import { selectorOf, type Action } from './sets.ts';
import { cornerOf, moveBy, moveTo, type Point } from './translation.ts';

/** What the library tells of a movement; each kind of event has some of these. */
interface Movement {
  target: HTMLElement;
  relatedTarget: HTMLElement;
  dragEvent: Movement;
  dragEnter?: HTMLElement;
  dragLeave?: HTMLElement;
  dx: number;
  dy: number;
  deltaRect: Record<'left' | 'top' | 'right' | 'bottom', number>;
  rect: { width: number; height: number };
  [field: string]: unknown;
}

interface LibrarySet {
  draggable(options: object): void;
  resizable(options: object): void;
  dropzone(options: object): void;
  on(event: string, listener: (event: Movement) => void): void;
  unset(): void;
}

const library = interact as unknown as {
  (selector: string, options: { unique: true }): LibrarySet;
  scope: { interactables: { list: LibrarySet[] } };
};

const given =
  <N extends keyof Given>(name: N) =>
  ({ given: all }: Interactable, value: Given[N]): void => {
    // A record may come from another guest.
    all[name] = typeof value === 'object' && value ? (libraryOptions(value) as never) : value;
  };

const accepts =
  (action: Action) =>
  (widget: Interactable, accepted: string): void => {
    if (accepted) widget.defineSet(action, accepted);
  };

/** The sets come last, so that they get the options of the same update. */
const properties: PropertyTable<Interactable, Properties> = {
  dragType: given('dragType'),
  dragSnapTargets: given('dragSnapTargets'),
  dragSnapGrid: given('dragSnapGrid'),
  dragRestriction: given('dragRestriction'),
  dragInertia(widget, inertia) {
    if (inertia) given('dragInertia')(widget, inertia);
  },
  dragAutoScroll: given('dragAutoScroll'),
  dragAxis: given('dragAxis'),
  dragIgnoreFrom: given('dragIgnoreFrom'),
  resizeSnapTargets: given('resizeSnapTargets'),
  resizeSnapGrid: given('resizeSnapGrid'),
  resizeEdges: given('resizeEdges'),
  resizeRestriction: given('resizeRestriction'),
  resizeInertia: given('resizeInertia'),
  resizeAutoScroll: given('resizeAutoScroll'),
  resizeInvert: given('resizeInvert'),
  resizePreserveAspectRatio: given('resizePreserveAspectRatio'),
  dropOverlap: given('dropOverlap'),
  dragAcceptedElements: accepts('drag'),
  resizeAcceptedElements: accepts('resize'),
  dropAcceptedElements: accepts('drop'),
};

const pointer = ['clientX', 'clientX0', 'clientY', 'clientY0', 'x0', 'y0'];
const start = ['clientX0', 'clientY0', 'x0', 'y0'];

/** The event for the screen, the library's, and the fields that it hands on. */
const reports: Record<Action, [id: string, event: string, fields: string[]][]> = {
  drag: [
    ['onDragStart', 'dragstart', start],
    ['onDragMove', 'dragmove', [...pointer, 'dx', 'dy']],
    ['onDragEnd', 'dragend', [...pointer, 'dx', 'dy']],
  ],
  resize: [
    ['onResizeStart', 'resizestart', [...start, 'rect']],
    ['onResizeMove', 'resizemove', [...pointer, 'dx', 'dy', 'deltaRect', 'edges', 'rect']],
    ['onResizeEnd', 'resizeend', [...pointer, 'dx', 'dy']],
  ],
  drop: [
    ['onDragEnter', 'dragenter', []],
    ['onDragLeave', 'dragleave', []],
    ['onDropActivate', 'dropactivate', []],
    ['onDropDeactivate', 'dropdeactivate', []],
    ['onDropMove', 'dropmove', []],
    ['onDrop', 'drop', []],
  ],
};

/** Copies are told by a number, which no element will ever have for an id. */
let copies = 1e12;

const edges = { top: 1, left: 2, bottom: 3, right: 4 } as const;

/** Lets the user drag, resize and drop other elements. It shows nothing itself. */
export class Interactable extends Element implements Record<keyof InteractableOperations, unknown> {
  declare given: Given;
  /** The library's sets, by action and selector. */
  declare sets: Map<string, { action: Action; selector: string; set: LibrarySet }>;
  /** A browser that scrolls takes the finger away from the library, so what can be moved must not let it. */
  declare rules: HTMLStyleElement;
  /** The edge that the last resize has moved: 1 top, 2 left, 3 bottom, 4 right; -1 none. */
  declare lastResizeEdge: number;
  /** Where the last drag began: a corner in the window. */
  declare origin?: Point;

  override build(definition: WidgetDefinition): void {
    this.given = {};
    this.sets = new Map();
    this.lastResizeEdge = -1;
    this.domObj = document.createElement('div');
    this.rules = document.createElement('style');
    this.parent.appendChildObject(this, this.domObj);
    document.head.append(this.rules);
    owned(this, () => {
      for (const { set } of this.sets.values()) set.unset();
      this.rules.remove();
    });
    this.updateElement(definition);
    this.attachEvents(definition.events);
    listen(this, document, 'pointerdown', (event) => this.holdPages(event.target), { capture: true });
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    this.applyOptions();
    super.updateElement(set);
  }

  /** The sets that the definition has defined tell what happens. */
  override attachEvents(names: string[] = []): void {
    for (const { action, set } of this.sets.values()) {
      if (action === 'drag') set.on('dragstart', ({ target }) => this.beginDrag(target));
      for (const [id, event, fields] of reports[action]) {
        if (names.includes(id)) set.on(event, (movement) => this.tell(action, id, movement, fields));
      }
      if (action === 'resize') set.on('resizeend', () => (this.lastResizeEdge = -1));
    }
    const own = Object.values(reports).flatMap((all) => all.map(([id]) => id));
    super.attachEvents(names.filter((name) => !own.includes(name)));
  }

  // ---- Sets ----

  /** Defines a set, or marks the nodes anew that belong to one. */
  defineSet(action: Action, accepted: string): void {
    const selector = selectorOf(this, action, accepted);
    const key = `${action} ${selector}`;
    if (this.sets.has(key)) return;
    const set = library(selector, { unique: true });
    this.sets.set(key, { action, selector, set });
    if (action !== 'drop') set.on(`${action}end`, () => Client.mainFrame.preventClick()); // its release is none
    if (action === 'drag') set.on('dragmove', ({ target, dx, dy }) => moveBy(target, dx, dy));
    if (action === 'resize') {
      set.on('resizemove', (movement) => this.resize(movement));
      // The library asks them in this order, and a drag would take every press.
      const { list } = library.scope.interactables;
      list.unshift(...list.splice(list.indexOf(set), 1));
    }
    const movable = [...this.sets.values()].filter((one) => one.action !== 'drop');
    this.rules.textContent = movable.map((one) => `${one.selector} { touch-action: none }`).join('\n');
  }

  private applyOptions(): void {
    for (const { action, set } of this.sets.values()) {
      if (action === 'drag') set.draggable(dragOptions(this.given, () => this.nodesOf('drop')));
      else if (action === 'resize') set.resizable(resizeOptions(this.given));
      else set.dropzone(dropOptions(this.given));
    }
  }

  private nodesOf(action: Action): HTMLElement[] {
    const sets = [...this.sets.values()].filter((one) => one.action === action);
    return sets.flatMap(({ selector }) => [...document.querySelectorAll<HTMLElement>(selector)]);
  }

  /** The library listens at the document, so the pages around what is pressed have to be told to stay. */
  private holdPages(target: EventTarget | null): void {
    for (const { action, selector } of this.sets.values()) {
      const node = action !== 'drop' && (target as HTMLElement).closest?.<HTMLElement>(selector);
      if (node) node.dataset['swipe'] ??= 'x';
    }
  }

  // ---- Movements ----

  private beginDrag(node: HTMLElement): void {
    Client.mainFrame.preventClick();
    this.origin = cornerOf(node);
    if (this.given.dragType !== 'copy') return;
    const copy = node.cloneNode(true) as HTMLElement;
    for (const inner of copy.querySelectorAll('[id]')) inner.removeAttribute('id');
    copy.id = String(copies++);
    node.parentElement!.append(copy);
    moveTo(copy, this.origin);
  }

  private resize({ target, rect, deltaRect }: Movement): void {
    const size = { width: `${rect.width}px`, height: `${rect.height}px` };
    Object.assign(target.style, { boxSizing: 'border-box', ...size }); // the library measures whole boxes
    moveBy(target, deltaRect.left, deltaRect.top);
    const edge = (Object.keys(edges) as (keyof typeof edges)[]).find((name) => deltaRect[name]);
    if (edge) this.lastResizeEdge = edges[edge];
  }

  private tell(action: Action, id: string, movement: Movement, fields: string[]): void {
    const { target, relatedTarget, dragEvent, dragEnter, dragLeave } = movement;
    const content: Record<string, unknown> = Object.fromEntries(fields.map((name) => [name, movement[name]]));
    if (action === 'drop') {
      Object.assign(content, { dropzoneId: target.id, draggedElementId: relatedTarget.id });
      if (id === 'onDrop') Object.assign(content, { dx: dragEvent.dx, dy: dragEvent.dy });
    } else content[action === 'drag' ? 'draggedElementId' : 'resizedElementId'] = target.id;
    if (dragEnter && id === 'onDragMove') content['elementEnterId'] = dragEnter.id;
    if (dragLeave && id === 'onDragMove') content['elementLeaveId'] = dragLeave.id;
    if (id === 'onResizeMove' || id === 'onResizeEnd') content['edge'] = this.lastResizeEdge;
    Client.mainFrame.sendEvents([eventOf(this, id, content)]);
  }

  // ---- What the server side asks ----

  moveElement(id: string, dx: number, dy: number): void {
    const node = document.getElementById(id);
    if (node) moveBy(node, dx, dy);
  }
  undoMovement(id: string): void {
    const node = document.getElementById(id);
    if (node && this.origin) moveTo(node, this.origin);
  }
  swapElements(_draggedId: string, dropId: string): void {
    const zone = document.getElementById(dropId);
    if (!zone || !this.origin) return;
    const former = cornerOf(zone);
    moveTo(zone, this.origin);
    this.origin = former;
  }
}
publish({ Interactable });
