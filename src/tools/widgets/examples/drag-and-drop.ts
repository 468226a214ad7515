/*
 * Lays out three boxes and an Interactable element that refers to them by name: one is dragged,
 * one receives it and one is resized. A button outside the area sends a command that undoes the
 * movement of the dragged box. The names in the accepted elements and in that command must match
 * those given to the boxes.
 */
import { wrapperRequirements } from '../../../shared/widgets/wrappers/requirements.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { Example } from '../example.ts';
import { ionPage, type Part } from './screen-of.ts';

/**
 * The target is fixed to the id of the Interactable element, not to a box.
 */
const ask = (id: string, ...params: unknown[]): UiCommand => ({ obj: 'mover', id, cnt: { params } });
/**
 * Left and top count from the surrounding container, which is positioned relative for that reason.
 * The piece covers 20 to 120 pixels across and the place starts at 240, so the two are apart until
 * the piece is dragged.
 */
const box = (id: string, className: string, left: number, top: number, background: string): Part => ({
  c: 'Container',
  id,
  className,
  innerText: id,
  style: {
    position: 'absolute',
    left: `${left}px`,
    top: `${top}px`,
    width: '100px',
    height: '80px',
    background,
  },
});

/** A box that is dragged onto a place, and another one that is resized. */
export const dragAndDrop: Example = {
  requirements: wrapperRequirements.Interactable,
  elements: [
    ionPage(
      'Drag and drop',
      [],
      [
        {
          c: 'Container',
          style: { position: 'relative', height: '500px' },
          children: [
            box('place', 'place', 240, 40, '#cde'),
            box('piece', 'piece', 20, 40, 'gold'),
            box('sheet', 'sheet', 20, 240, 'tomato'),
            {
              c: 'Interactable',
              id: 'mover',
              dragType: 'drag',
              dragAcceptedElements: 'piece',
              dropAcceptedElements: 'place',
              resizeAcceptedElements: 'sheet',
              events: ['onDragStart', 'onDragEnd', 'onDrop', 'onResizeEnd'],
            },
          ],
        },
      ],
      [{ c: 'IonButton', id: 'back', label: 'Back', events: ['onClick'] }],
    ),
  ],
  answers: { back: [ask('undoMovement', 'piece')] },
};
