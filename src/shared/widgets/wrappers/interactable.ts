import type { Common } from '../common.ts';
import type { LibraryOptions } from './gmap.ts';

/**
 * "parent", "siblings", "children", the top elements of the screen ("view"), or all nodes of a class. The named ones are those
 * that stand before the widget; for the others say "" once the screen shows, and the name again after that.
 */
type Accepted = string;

/** Shows nothing by itself: other elements can be dragged, resized and dropped on by it. Without a type, options are the library's. */
export interface Interactable extends Common {
  dragAcceptedElements: Accepted;
  resizeAcceptedElements: Accepted;
  dropAcceptedElements: Accepted;
  /** "drag" snaps to the drop zones, "copy" leaves a copy behind. */
  dragType: 'drag' | 'move' | 'copy';
  dragSnapTargets: readonly unknown[];
  dragSnapGrid: LibraryOptions;
  /** The id of an element that the dragged one does not leave, or another restriction. */
  dragRestriction: unknown;
  dragInertia: boolean | LibraryOptions;
  /** The element in `container` scrolls along. */
  dragAutoScroll: LibraryOptions;
  dragAxis: 'x' | 'y';
  /** A class: no drag begins there. */
  dragIgnoreFrom: string;
  resizeSnapTargets: readonly unknown[];
  resizeSnapGrid: LibraryOptions;
  /** All four when nothing is said. */
  resizeEdges: LibraryOptions;
  resizeRestriction: unknown;
  resizeInertia: boolean | LibraryOptions;
  resizeAutoScroll: LibraryOptions;
  resizeInvert: 'none' | 'negate' | 'reposition';
  resizePreserveAspectRatio: boolean;
  dropOverlap: number | string;
}

export interface InteractableOperations {
  /** px. */
  moveElement(id: string, dx: number, dy: number): void;
  /** Puts the element where the last drag began. */
  undoMovement(id: string): void;
  /** Puts the drop zone where the last drag began; `undoMovement` then puts the dragged element in its place. */
  swapElements(draggedId: string, dropId: string): void;
}
