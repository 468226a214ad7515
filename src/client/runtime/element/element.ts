import type { ElementConfig, Insertion } from '../../../shared/wire/element-config.ts';
import type { TriggeredAnimation } from '../../../shared/wire/animation.ts';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import type { ClientAnimation, ClientPlayedAnimation } from '../animation/engine.ts';
import type { Ripple } from '../animation/ripple.ts';
import { executeRipple } from '../animation/ripple.ts';
import { addChangeTrigger } from '../animation/triggers.ts';
import { Client, publish, type Addressed } from '../namespace.ts';
import type { View } from '../view.ts';
import * as animations from './animations.ts';
import * as errors from './errors.ts';
import * as events from './events.ts';
import * as focus from './focus.ts';
import { handleDS, maskedProperties, maskString } from './masking.ts';
import * as properties from './properties.ts';
import * as tree from './tree.ts';

/** An element's definition with its full property names, as widgets get it. */
export interface WidgetDefinition {
  id: string;
  name?: string;
  class?: string;
  children?: (ElementConfig | Insertion)[];
  events?: string[];
  animations?: string[];
  [property: string]: unknown;
}

/** Properties to apply, by name. Widgets take out what is theirs and hand the rest on. */
export type PropertySet = Record<string, unknown>;

export type Parent = Element | View;

/**
 * The base of every widget. A widget overrides `build`, which makes its page node; the base's constructor has run by then,
 * so widgets have no constructors and no field initialisers of their own.
 */
export class Element {
  declare readonly id: string;
  declare name?: string | undefined;
  declare readonly view: View;
  declare parent: Parent;
  declare domObj: HTMLElement;
  /** Stands before the outermost node, and goes where that goes. */
  declare labelObj?: HTMLElement;
  /** The same behind it. */
  declare helpObj?: HTMLElement;
  /** Classes that others set at the element's nodes, such as what lies around it: they stay when its own change. */
  declare foreignClasses?: readonly string[];
  declare elements?: Parent[];
  /** The visibility last applied. */
  declare visible?: boolean;
  /** The display that a hidden node had before. */
  declare oldDisplay?: string | undefined;
  /** Hidden until its entering animation runs. */
  declare startHidden?: boolean;
  declare animate?: boolean;
  declare enterTrigger?: boolean;
  declare exitTrigger?: boolean;
  declare removeTrigger?: boolean;
  declare changeTrigger?: boolean;
  /** The node leaves the page at the end of its exit animation. */
  declare removeElement?: boolean;
  /** What plays when a trigger fires. */
  declare animations?: TriggeredAnimation[];
  declare triggerKinds?: Set<string>;
  declare animatesRelease?: boolean;
  /** The last animation that the server played. */
  declare currentAnimation?: ClientAnimation;
  /** What lets the element come or go right now. */
  declare passages?: { stop(): void }[];
  declare endRipple?: () => void;
  declare rownum?: number;
  declare rowPosition?: number;
  declare debouncingTimeout?: number;
  /** The address to which a click leads. */
  declare opens?: string;
  declare lastClickTime?: number;
  declare usePopupError?: boolean;
  declare errorMessage?: string | undefined;
  /** The server's error, and the value for which it was set. */
  declare srvError?: { message: string; value: unknown } | undefined;
  declare errorPopup?: Element | undefined;
  /** Guests see the element's data masked. */
  declare ds?: boolean;
  declare touchEventsList?: string[];
  declare sendEndAnimation?: boolean;
  declare focusTimeout?: number | undefined;
  declare nFocusTry?: number | undefined;
  declare focusBlockedTransform?: string | undefined;
  /** The key that activates the element, as "CTRL-S". */
  declare cmdKey?: string;
  declare enabled?: boolean;

  // For the view editor, which adds the three operations:
  declare hilighted?: boolean;
  declare widgetLevel?: number;
  declare planDropZones?: unknown;
  declare acceptedDropTargets?: unknown;
  /** The node that the editor has put around the element. */
  declare planExtObj?: HTMLElement;
  declare hilightObj?: (on: boolean) => void;
  declare createDropTargets?: () => void;
  declare createDropZones?: () => void;

  /** The rows of a virtual list box. */
  declare rowCount?: number;
  /** What ends with the element: listeners outside it, timers, connections. */
  declare releases?: Set<() => void>;

  static ExcludedProp = properties.excludedProp;
  static EventProperties = events.eventProperties;
  static DSProp = maskedProperties;

  constructor(definition?: WidgetDefinition, parent?: Parent, view?: View) {
    if (definition && !view) this.buildAlone(definition, parent);
    if (!definition || !view) return;
    this.id = definition.id;
    this.name = definition.name;
    this.view = view;
    this.parent = parent!;
    Client.eleMap[this.id] = this as unknown as Addressed;
    this.build(definition);
  }

  /** Makes the widget's node and takes over the definition. */
  build(definition: WidgetDefinition): void {
    this.create(document.createElement('div'), definition);
  }

  /** For the few widgets that can also be made outside every screen: no element of the page knows them then. */
  buildAlone(_definition: WidgetDefinition, _parent?: Pick<Parent, 'domObj'>): void {}

  /** The steps that every widget goes through once its node exists. */
  protected create(domObj: HTMLElement, definition: WidgetDefinition): void {
    this.domObj = domObj;
    this.updateElement(definition);
    this.attachEvents(definition.events);
    this.parent.appendChildObject(this, this.getRootObject());
    this.createChildren(definition);
  }

  // ---- Properties ----

  updateElement(set: PropertySet): void {
    properties.updateElement(this, set);
  }
  /** Takes out what this client has set itself. */
  purgeMyProp(set: PropertySet): void {
    properties.purgeMyProp(set);
  }
  /** Events that report properties of the widget to the server; the caller sends them. */
  sendProp(...names: string[]): UiEvent[] {
    return properties.reportsOf(this, names);
  }
  /** Sets a property or raises an event as a user would. */
  setProperty(options: properties.AutomationOptions): void {
    properties.setProperty(this, options);
  }
  getDefaultProp(): string | undefined {
    return properties.defaultProperty(this.domObj);
  }
  changeTag(tag: string): void {
    properties.changeTag(this, tag);
  }
  handleDS(name?: string, set?: PropertySet): void {
    handleDS(this, name, set);
  }
  maskString(text: string): string {
    return maskString(text);
  }
  setRownum(rownum: number): void {
    this.rownum = rownum;
    this.updateListPosition();
  }
  /** Lets the virtual list box above move the element to its row. */
  updateListPosition(): void {
    tree.updateListPosition(this);
  }

  // ---- Events ----

  attachEvents(names?: string[]): void {
    events.attachEvents(this, names);
  }
  addTouchEvent(...gesture: events.Gesture): void {
    events.addTouchEvent(this, ...gesture);
  }
  /** What the server gets to know of an event. */
  saveEvent(event?: Event | object): unknown {
    return events.saveEvent(event);
  }
  saveTouchEvent(event: object, record: Record<string, unknown> = {}): Record<string, unknown> {
    return events.saveTouchEvent(event, record);
  }
  click(): void {
    this.domObj?.click();
  }
  /** A message of the shell that the element has asked to see. */
  handleRegisteredEvent(_message: unknown): void {}
  /** "prevent" lets clicks bubble on while the elements above ignore them. */
  preventClickPolicy?(): string;

  // ---- The tree ----

  createChildren({ children }: WidgetDefinition): void {
    if (!children) return;
    this.elements = [];
    tree.createChildren(this, this.view, children);
  }
  appendChildObject(_child: Parent, node: Node): void {
    this.domObj.append(node);
  }
  insertBefore(content: Insertion): Parent | undefined {
    return tree.insertBefore(this, content);
  }
  removeChild({ id, triggerAnimation }: { id: string; triggerAnimation?: boolean }): void {
    tree.removeChild(this, id, triggerAnimation);
  }
  close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    tree.close(this, firstLevel, triggerAnimation);
  }
  onRemoveChildObject(_child: Parent): void {}
  onPositionChildObject(_index: number): void {}
  /** The view editor has renamed the element's node: the widget gives it a form of its own, and names it anew where it links to it. */
  onPageId?(isEditing: boolean): void;
  /** The outermost node of the element. */
  getRootObject(): HTMLElement {
    return this.domObj;
  }
  ne(): number {
    return this.elements?.length ?? 0;
  }
  getElements<C extends abstract new (...args: any[]) => any>(type?: C): Parent[] {
    return tree.getElements(this, type);
  }
  isVisible(): boolean {
    return tree.isVisible(this);
  }
  visibilityChanged(visible: boolean): void {
    for (const child of this.elements ?? []) child.visibilityChanged(visible);
  }
  onResize(event?: Event): void {
    for (const child of this.elements ?? []) child.onResize(event);
    if (this.rownum !== undefined) this.updateListPosition();
  }
  getBoundingClientRect(cbId: string): void {
    const { left, top, right, bottom, width, height } = this.getRootObject().getBoundingClientRect();
    const res = { left, top, right, bottom, width, height };
    Client.mainFrame.sendEvents([{ obj: this.id, id: 'cb', content: { res, cbId } }]);
  }

  // ---- Focus and keys ----

  focus(): void {
    focus.focus(this);
  }
  blur(): void {
    focus.blur(this);
  }
  activate(): void {
    focus.activate(this);
  }
  findElementToActivate(key: string, visited: Set<string> = new Set()): Element | undefined {
    return focus.findElementToActivate(this, key, visited);
  }
  /** True when the element needs the key itself. */
  handleKeyDown(event: KeyboardEvent): boolean {
    return focus.keepsKey(this.domObj, event);
  }
  getFirstFocusableElement(): Parent | undefined {
    return this.elements?.find(focus.isInput);
  }
  getLastFocusableElement(): Parent | undefined {
    return this.elements?.findLast(focus.isInput);
  }
  getPrevFocusableElement(child: Parent): Parent | undefined {
    const place = this.elements?.indexOf(child) ?? -1;
    return place < 0 ? this.elements?.at(-1) : this.elements?.[place - 1];
  }
  getNextFocusableElement(child: Parent): Parent | undefined {
    const place = this.elements?.indexOf(child) ?? -1;
    return place < 0 ? undefined : this.elements?.[place + 1];
  }

  // ---- Errors and tooltips ----

  setError(message: string | undefined, fromServer?: boolean): void {
    errors.setError(this, message, fromServer);
  }
  checkError(final?: boolean): void {
    errors.checkError(this, final);
  }
  drawErrorPopup(): void {
    errors.drawErrorPopup(this);
  }
  closePopup(): void {
    errors.closePopup(this);
  }
  /** A text or a record gives the element a tooltip, anything empty takes it away. */
  addTooltip(tooltip?: string | errors.Tooltip | false): void {
    errors.addTooltip(this, tooltip);
  }
  /** The properties that a recorded test may check. */
  getTestProperties(): string[] {
    return [...errors.testProperties];
  }

  // ---- Animations ----

  playAnimation(animation: ClientPlayedAnimation | string): void {
    animations.playAnimation(this, animation);
  }
  revertAnimation(animation?: ClientPlayedAnimation | string): void {
    animations.revertAnimation(this, animation);
  }
  pauseAnimation(): void {
    this.currentAnimation?.pause();
  }
  /** Ends the animation at once, with the end values of its running step. */
  stopAnimation(): void {
    this.currentAnimation?.stop();
  }
  resumeAnimation(): void {
    this.currentAnimation?.resume();
  }
  resetAnimation(): void {
    this.currentAnimation?.reset();
  }
  onEndAnimation(segment: number, final: boolean, stopped: boolean, id?: string): void {
    animations.onEndAnimation(this, segment, final, stopped, id);
  }
  attachAnimations(definitions: (TriggeredAnimation | string)[]): void {
    animations.attachAnimations(this, definitions);
  }
  addChangeTrigger(_definition: TriggeredAnimation): void {
    addChangeTrigger(this);
  }
  /** Plays what waits for a trigger. */
  onAnimationTrigger(event: Event | undefined, trigger: string, _detail?: unknown): void {
    animations.onAnimationTrigger(this, event, trigger);
  }
  executeRipple(options: Ripple): void {
    executeRipple(this, options);
  }
}
publish({ Element });
