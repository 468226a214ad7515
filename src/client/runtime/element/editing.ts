import { Client } from '../namespace.ts';
import { editedId } from '../page-ids.ts';
import type { Element, PropertySet } from './element.ts';
import { rootNodes } from './tree.ts';

/** What updates do for the view editor only. It adds its own operations to the elements when it is loaded. */

/** Properties that only the editor's screens have. */
export const editorProperties: Readonly<Record<string, (element: Element, value: any) => void>> = {
  /** Level 1 is a widget, the others are parts of one. */
  wlvl(element, level: number) {
    const { domObj } = element;
    element.widgetLevel = level;
    if (level === 1) domObj.dataset['widget'] = '1';
    else {
      domObj.dataset['subwidget'] = String(level);
      if (Client.mainFrame.isPlanning()) domObj.draggable = true;
    }
  },
  pldrp(element, zones: string) {
    element.planDropZones = JSON.parse(zones);
    element.createDropZones?.();
  },
  pldrga(element, targets: string) {
    element.acceptedDropTargets = JSON.parse(targets);
  },
  hwat({ domObj }, hasAction: number) {
    domObj.toggleAttribute('data-widget-action', hasAction === 1);
  },
};

const texts = ['innerText', 'textContent', 'innerHTML'] as const;

/** A text would wipe the children out of an element that is being designed. */
export function keepChildren({ domObj, elements }: Element, set: PropertySet): void {
  domObj.classList.remove('emptycontainer');
  const given = texts.filter((name) => name in set);
  if (!elements?.length || !given.length) return;
  for (const name of given) {
    domObj[name] = String(set[name] ?? '');
    delete set[name];
  }
  domObj.append(...elements.flatMap(rootNodes));
}

export function afterUpdate(element: Element, set: PropertySet): void {
  const { id, domObj } = element;
  const isEditing = Client.mainFrame.isEditing();
  if (isEditing && set['visible'] === true && !set['forhighlight']) {
    element.getRootObject().classList.remove('element-hidden-highlighted');
  }
  if (element.hilightObj) {
    if (document.getElementById(`hlo-${id}`)) {
      setTimeout(() => {
        if (Client.eleMap[id]) element.hilightObj!(true);
      });
    }
    if (isEditing) {
      domObj.id ||= editedId(id);
      if (!domObj.hasAttribute('readonly')) domObj.setAttribute('readonly', 'true');
    }
  }
  if (isEditing) setTimeout(() => showEmpty(element), 50);
  if (element.widgetLevel === 1 && element.createDropTargets) {
    setTimeout(() => element.createDropTargets!(), 15);
  }
}

const classesOfEmpty = new Set(['', 'hilightClass', 'plan_drop_target_main']);

/** Gives a container without any content a size, so that it can be found. */
function showEmpty(element: Element): void {
  const { domObj, elements = [] } = element;
  if (elements.some(({ visible }) => visible !== false)) return;
  const hasSize = domObj.clientWidth > 0 && domObj.clientHeight > 0;
  const hasContent = domObj.textContent !== '' || domObj.hasAttribute('src');
  const isStyled = !classesOfEmpty.has(domObj.className);
  if (hasSize || hasContent || isStyled || domObj.style.display === 'none') return;
  domObj.classList.add('emptycontainer');
  if (element.hilighted) element.hilightObj?.(true);
}
