import type { DropEdge } from './drop-edge.ts';

/** What the view editor tells the design environment, and what it asks of it. */

/** Control counts as the Meta key does. */
export interface Modifiers {
  alt?: boolean;
  ctr?: boolean;
  sht?: boolean;
}

/** Where the pointer is: the node and the place inside it. */
interface Pointed {
  target: EventTarget | null;
  offsetX: number;
  offsetY: number;
}

/** A gesture while no screen is designed: the environment shows what lies under the pointer. */
export interface Hint extends Pointed {
  c: 'mouseDown' | 'mouseMove';
  readOnly: true;
}

/** Ids are those of elements, unless something else is said. */
export type EditMessage =
  | Hint
  | ({ c: 'onclick' | 'selectScreen' } & Modifiers)
  /** Something was pressed, or clicked, or lies in the rectangle that was drawn: then it is the node's own id. */
  | ({ c: 'mouseDown'; id: string; button: number } & Partial<Pointed> & Modifiers)
  | ({ c: 'mouseMove'; pageX: number } & Pointed & Modifiers)
  | ({ c: 'mouseUp'; btn: number } & Modifiers)
  | ({ c: 'viewSelect' | 'deselect'; id: '' } & Modifiers)
  | ({ c: 'doubleClick'; id: string; button: number } & Modifiers)
  | ({ c: 'oncontext'; id: string; x: number; y: number } & Modifiers)
  | ({ c: 'keydown'; key: number } & Modifiers)
  | ({ c: 'ondrop'; dragid: string; dropid: string; op: DropEdge } & Modifiers)
  | ({ c: 'resize'; rsid: string; l: string; t: string } & Modifiers)
  | ({ c: 'ontooldrop'; toolid: string; dropid: string; op: DropEdge } & Modifiers)
  /** These four name nodes by their own ids. */
  | ({ c: 'dropMainWidget'; drag: string; drop: string; pos?: string; ev: Event } & Modifiers)
  | ({ c: 'dropSecondaryWidget'; drag: string; drop: string; zone: string; ev: Event } & Modifiers)
  | ({ c: 'swapSecondaryWidget'; drag: string; drop: string; ev: Event } & Modifiers)
  | ({ c: 'selectWidget'; id: string } & Modifiers)
  /** A widget's own editor has changed a property. */
  | { c: 'changeProp'; id: string; n: string; v: unknown };

/** The design environment, as the editor knows it. It may call back before an operation returns. */
export interface EditProxy {
  /** What one gesture means, all at once. */
  appCmd(messages: EditMessage[]): void;
  /** The effect that a drag shows over an element. */
  isObjectDraggable(
    kind: 1 | 2,
    target: string,
    operation: DropEdge,
    dragged: string | null,
    ctr: boolean,
    alt: boolean,
    sht: boolean,
  ): DataTransfer['dropEffect'];
  onOpenView(): void;
}

export const modifiersOf = ({
  altKey,
  ctrlKey,
  metaKey,
  shiftKey,
}: MouseEvent | KeyboardEvent): Modifiers => ({
  alt: altKey,
  ctr: ctrlKey || metaKey,
  sht: shiftKey,
});

export const pointedBy = ({ target, offsetX, offsetY }: MouseEvent): Pointed => ({
  target,
  offsetX,
  offsetY,
});
