import type { ElementConfig, Insertion, ViewConfig, ViewOptions } from '../../shared/wire/element-config.ts';
import { Element, type Parent, type WidgetDefinition } from './element/element.ts';
import * as tree from './element/tree.ts';
import { expandProperties } from './frame/expand.ts';
import { appContainer, Client, widgetClass } from './namespace.ts';

/** The element that hosts a popup view. */
interface Host extends Element {
  positionElement?(): void;
}

/** A screen, or a part of one inside an element. Every widget of the page is made here. */
export class View {
  id: string;
  readonly parent?: Parent;
  domObj: HTMLElement;
  dialog?: Host | undefined;
  readonly elements: Parent[] = [];
  /** The element that last had the focus. */
  activeElement?: Element;
  mainDropTarget?: HTMLElement;
  readonly visible?: boolean;
  readonly view?: View;

  /** The widget that hosts popup views; a widget family sets its own. */
  static dialogClass = 'Dialog';

  constructor(definition: ViewConfig, parent?: Parent) {
    this.id = definition.id;
    Client.eleMap[this.id] = this as never;
    if (parent) this.parent = parent;
    this.domObj = parent ? parent.domObj : appContainer();
    if (!parent && definition.options?.mode === 'popup') this.openDialog(definition.options);
    for (const child of definition.elements) tree.startHidden(tree.isInsertion(child) ? child.child : child);
    tree.createChildren(this, this, definition.elements);
    this.dialog?.positionElement?.();
    for (const child of this.elements) if (child instanceof Element) tree.showStartHidden(child);
    if (Client.mainFrame.isPlanning()) this.addDropTarget();
    tellFeedback(this.id);
  }

  private openDialog(options: ViewOptions): void {
    const definition = { name: 'dialog', id: `${this.id}-modal`, class: View.dialogClass, options };
    this.dialog = this.createElement(definition, this, this) as Host;
    this.domObj = this.dialog.domObj;
  }

  private addDropTarget(): void {
    const target = document.createElement('div');
    target.id = 'main_plan_drop_target';
    target.textContent = '+';
    this.domObj.append(target);
    this.mainDropTarget = target;
  }

  /** Makes the widget, or the subview, that a definition describes. */
  createElement(
    definition: ElementConfig | ViewConfig | WidgetDefinition,
    parent: Parent,
    view: View,
  ): Parent {
    if (tree.isViewConfig(definition)) return new View(definition, parent);
    const full = expandProperties(definition as WidgetDefinition) as WidgetDefinition;
    full.events ??= [];
    const name = String(full.class);
    const widget = widgetClass(name);
    if (!widget) {
      const text = `Class ${name} not found: it is misspelt, or the screen's requirements lack its family`;
      console.error(text);
      throw new Error(text);
    }
    try {
      return new widget(full, parent, view);
    } catch (error) {
      delete Client.eleMap[full.id]; // it is no part of the screen, so no command may find it
      throw error;
    }
  }

  close(): void {
    if (Client.eleMap[this.id] !== (this as unknown)) return;
    this.parent?.onRemoveChildObject(this);
    if (this.dialog) {
      this.dialog.close(true); // it closes the view again once it is gone itself
      return;
    }
    for (const child of [...this.elements]) child.close(true);
    delete Client.eleMap[this.id];
    Client.mainFrame.forgetView(this);
    tellFeedback();
  }

  activate(): void {
    this.activeElement?.activate();
  }
  setActiveElement(element: Element): void {
    this.activeElement = element;
  }

  appendChild(definition: WidgetDefinition): void {
    this.elements.push(this.createElement(definition, this, this));
  }
  /** Unlike that of an element it plays no entering animation. */
  insertBefore(insertion: Insertion): Parent | undefined {
    return tree.insert(this, this, insertion)?.child;
  }
  removeChild(id: string): void {
    tree.removeChild(this, id);
  }
  appendChildObject(child: Parent, node: Node): void {
    if (this.parent) this.parent.appendChildObject(child, node);
    else this.domObj.append(node);
  }
  onRemoveChildObject(_child: Parent): void {}

  ne(): number {
    return this.elements.length;
  }
  getElements<C extends abstract new (...args: any[]) => any>(type?: C): Parent[] {
    return tree.getElements(this, type);
  }
  getRootView(): View {
    const above = this.parent?.view;
    return !above || above === this ? this : above.getRootView();
  }
  onResize(event?: Event): void {
    for (const child of this.elements) child.onResize(event);
  }
  visibilityChanged(visible: boolean): void {
    for (const child of this.elements) child.visibilityChanged(visible);
  }

  /** The element that waits for a key: in this view, beginning with the active element, then in the views above. */
  findElementToActivate(key: string, visited: Set<string> = new Set()): Element | undefined {
    visited.add(this.id);
    const { activeElement: active } = this;
    if (active?.cmdKey === key) {
      return active.visible === false || active.enabled === false ? undefined : active;
    }
    if (active) visited.add(active.id);
    for (const child of this.elements) {
      const found = child.findElementToActivate(key, visited);
      if (found) return found;
    }
    let above: Parent | undefined = this.parent?.view ?? this.parent;
    while (above && visited.has(above.id)) above = above.parent?.view ?? above.parent;
    return above?.findElementToActivate(key, visited);
  }
}
Client['View'] = View;

function tellFeedback(viewId?: string): void {
  if (!Client.mainFrame.feedbackEnabled || window.parent === window) return;
  window.parent.postMessage({ type: 'viewChanged', ...(viewId ? { viewId } : {}) }, '*');
}
