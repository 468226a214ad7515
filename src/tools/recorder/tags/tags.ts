/*
 * Keeps the list of picked elements between `open` and `close`. A click on the veil finds the
 * element below, marks it and asks the session for its properties; the answer arrives in
 * `showProperties`, which opens the popup. Closing the popup decides whether the tag counts as
 * confirmed, and `close` sends the confirmed ones. `#picked` links these steps, so it has to
 * change only after the popup of the element before it is closed.
 */
import type { AppFrame } from '../../host/app-frame.ts';
import type { TestProperties } from '../messages.ts';
import { markedNode, marks, type Picked } from './marks.ts';
import { closePropertyPopup, openPropertyPopup, type CheckedProperty } from './popup.ts';
import { layVeil, veilOf } from './veil.ts';

/**
 * While a recording is halted, somebody picks elements of the app and checks the properties that a later test must find as
 * they are now. At most one tag waits for its confirmation.
 */

interface TaggedElement {
  element: Picked;
  confirmed: boolean;
  properties: CheckedProperty[];
}

export class Tags {
  readonly #frame: AppFrame;
  #tagged: TaggedElement[] = [];
  /** What was picked last; nothing after a change between play and pause. */
  #picked: Picked | undefined;

  constructor(frame: AppFrame) {
    this.#frame = frame;
  }

  get areOpen(): boolean {
    return veilOf(this.#frame) !== null;
  }

  open(): void {
    this.#picked = undefined;
    this.#tagged = [];
    // The app's frame gets this very array, so later changes are made in place with `push` and
    // `splice`; a new array would leave it with the old one.
    this.#frame.mainFrame!['taggedElements'] = this.#tagged;
    this.#app.classList.add('testauto-paused');
    layVeil(this.#frame, true).addEventListener('click', (event) => this.#pick(event));
  }

  /** Ends the picking, and tells the session what is to be checked. */
  close(): void {
    // Comes before `#picked` is cleared, because it settles the tag of the element picked last.
    this.#closePopup(false);
    this.#picked = undefined;
    this.#app.classList.remove('testauto-paused');
    for (const { element } of this.#tagged) this.#unmark(element);
    const content = this.#tagged.flatMap(({ element, confirmed, properties }) =>
      confirmed && properties.length ? { elId: element.id, elName: element.name, properties } : [],
    );
    if (content.length) this.#frame.mainFrame!.sendEvents([{ id: 'setTaggingData', content }]);
    veilOf(this.#frame)?.remove();
  }

  get #app(): HTMLElement {
    return this.#frame.window!.document.getElementById('app-ui')!;
  }
  #tagOf(element: Picked | undefined): TaggedElement | undefined {
    return this.#tagged.find((tag) => tag.element.id === element?.id);
  }
  #drop(tag: TaggedElement): void {
    this.#unmark(tag.element);
    this.#tagged.splice(this.#tagged.indexOf(tag), 1);
  }
  #unmark(element: Picked): void {
    // The marks may sit on the label or on the element itself, so both are cleared.
    for (const node of [element.domObj, markedNode(this.#frame, element)]) node.classList.remove(...marks);
  }

  #pick({ clientX, clientY }: MouseEvent): void {
    const { getDomObjByCursorPos, findParentElementFromDomObj } = this.#frame.client!.Utils;
    // The click comes from the veil inside the app's document, so its coordinates are already the
    // app's own.
    const node: unknown = getDomObjByCursorPos!(clientX, clientY);
    const element = findParentElementFromDomObj!(node) as Picked | undefined;
    if (!element) return this.#closePopup(false);
    const marked = markedNode(this.#frame, element);
    const tag = this.#tagOf(element);
    // Read before `#closePopup`, which may take the marks away. A second click on a marked element
    // drops its tag; a tag that has lost its marks is marked again and keeps its properties.
    const isMarked = marked.classList.contains(marks[0]!);
    if (!tag) {
      for (const waiting of this.#tagged.filter(({ confirmed }) => !confirmed)) this.#drop(waiting);
      this.#tagged.push({ element, confirmed: false, properties: [] });
    }
    this.#closePopup(false);
    if (tag && isMarked) return this.#drop(tag);
    marked.classList.add(...marks);
    this.#picked = element;
    this.#frame.mainFrame!.sendEvents([{ id: 'getTestProperties', content: { elId: element.id } }]);
  }

  /** The session's answer; one that comes late is about another element. */
  showProperties({ elId, props = {} }: TestProperties): void {
    const element = this.#picked;
    const tag = this.#tagOf(element);
    if (!element || !tag || elId !== element.id) return;
    openPropertyPopup(
      {
        title: element.name,
        props,
        checked: tag.properties,
        change: (property, isChecked) => {
          // An entry of the same name is replaced, so each name stands in the list once. The test
          // for -1 matters: `splice(-1, 1)` would remove the last entry.
          const known = tag.properties.findIndex(({ name }) => name === property.name);
          if (known >= 0) tag.properties.splice(known, 1);
          if (isChecked) tag.properties.push(property);
        },
        confirm: () => this.#closePopup(true),
      },
      this.#placeOf(element),
    );
  }
  /** In this page, not in the app's. */
  #placeOf(element: Picked): DOMRect {
    // The element is measured from the frame's corner: with the frame at x 100, an element at 30
    // lies at 130 here.
    const { x, y } = this.#frame.node.getBoundingClientRect();
    const box = markedNode(this.#frame, element).getBoundingClientRect();
    return new DOMRect(x + box.x, y + box.y, box.width, box.height);
  }

  #closePopup(confirm: boolean): void {
    closePropertyPopup();
    const tag = this.#tagOf(this.#picked);
    if (!tag) return;
    // Closing without confirming keeps an earlier confirmation, unless every property has been
    // unchecked since; then the tag loses it, and its marks too.
    tag.confirmed = tag.properties.length > 0 && (confirm || tag.confirmed);
    if (!tag.confirmed) this.#unmark(tag.element);
  }
}
