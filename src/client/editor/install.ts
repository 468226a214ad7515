import { Element } from '../runtime/element/element.ts';
import { MainFrame } from '../runtime/frame/main-frame.ts';
import { Client } from '../runtime/namespace.ts';
import { clearHilight, hilightObj } from './highlight.ts';
import type { EditProxy } from './messages.ts';
import { createDropTargets, createDropZones } from './plan/targets.ts';
import { readSelectorsAsNames } from './selector.ts';
import { ViewEdit } from './view-edit.ts';

const known = (): ViewEdit | undefined => Client.eleMap['editm'] as unknown as ViewEdit | undefined;

/** What the design environment calls on the frame. */
const frameOperations = {
  setEditMode(on: boolean, proxy?: EditProxy, readOnly?: boolean): void {
    (known() ?? new ViewEdit()).setEditMode(on, proxy, readOnly);
  },
  setPlanMode(on: boolean, proxy?: EditProxy, readOnly?: boolean): void {
    (known() ?? new ViewEdit()).setPlanMode(on, proxy, readOnly);
  },
  isEditing: (): boolean => known()?.isEditing ?? false,
  isPlanning: (): boolean => known()?.mode === 'plan',
  clearHilight,
  updateHilight(): void {},
  /** The computed and the own style of an element's node. */
  getStyle(id: string): { cs: object; st: object } {
    const node = Client.eleMap[id]?.['domObj'] as HTMLElement | undefined;
    return node ? { cs: getComputedStyle(node), st: node.style } : { cs: {}, st: {} };
  },
};

/** Brings the editor into the page of an app that runs. */
export function install(): void {
  Object.assign(MainFrame.prototype, frameOperations);
  Object.assign(Element.prototype, {
    hilightObj(this: Element, on: boolean) {
      hilightObj(this, on);
    },
    createDropTargets(this: Element) {
      createDropTargets(this);
    },
    createDropZones(this: Element) {
      createDropZones(this);
    },
  });
  Client['ViewEdit'] = ViewEdit;
  readSelectorsAsNames();
}
