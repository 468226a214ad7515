/*
 * Shows short messages through the kit's snackbar, each with an optional button whose press is
 * reported to the server side. Listening has to be set up before a message is shown, since show()
 * hands the kit whatever handler is stored at that moment. The node itself wanders: each message
 * first brings it into the last of the popup places, and a template marks the spot it came from.
 */
import type { MDSnackBar as Properties, SnackBarMessage } from '../../shared/widgets/md/progress.ts';
import type { WidgetDefinition } from '../runtime/element/element.ts';
import { pressCounts } from '../runtime/frame/touches.ts';
import { Client, publish } from '../runtime/namespace.ts';
import type { Look } from '../ui/class-words.ts';
import { takeEvent } from '../ui/events.ts';
import { make } from '../ui/make.ts';
import { eventOf } from '../ui/report.ts';
import { componentsOf } from './kit.ts';
import { popupPlaces } from './native-dialog.ts';
import type { Place } from './place.ts';
import { box } from './plain.ts';

const look: Look<Properties, Place> = { words: ['mdl-snackbar mdl-js-snackbar'] };

export class MDSnackBar extends box(look, 'div') {
  declare textObj: HTMLElement;
  declare actionObj: HTMLButtonElement;
  /** Tells the server side of a press on the message's button, when the screen listens. */
  declare clickHandler?: (event: Event) => void;

  /**
   * Both nodes are made before the base builds, because create() appends them.
   */
  override build(definition: WidgetDefinition): void {
    this.textObj = make('div', 'mdl-snackbar__text');
    this.actionObj = make('button', 'mdl-snackbar__action');
    // A button without a type submits the form around it.
    this.actionObj.type = 'button';
    super.build(definition);
  }
  protected override create(node: HTMLElement, definition: WidgetDefinition): void {
    node.append(this.textObj, this.actionObj);
    super.create(node, definition);
  }

  /**
   * When nobody listens to onClick, clickHandler stays unset and show() passes its messages on
   * without a handler.
   */
  override attachEvents(names?: string[]): void {
    if (takeEvent(names, 'onClick')) this.clickHandler = (event) => this.reportClick(event);
    super.attachEvents(names);
  }
  private reportClick(event: Event): void {
    // Comes before the check, so that even a press that does not count stays away from the nodes
    // around.
    event.stopPropagation();
    if (!pressCounts(event, this)) return;
    // The text is read at the press and so tells which message was answered.
    const content = { ...(this.saveEvent(event) as object), actionText: this.actionObj.textContent };
    Client.mainFrame.sendEvents([eventOf(this, 'onClick', content)]);
  }

  /** Shows a message, after those that were there before it. Its button can be pressed in the topmost dialog only. */
  show(message: SnackBarMessage): void {
    const place = popupPlaces().at(-1)!;
    if (!place.contains(this.domObj)) {
      if (!this.labelObj) this.domObj.before((this.labelObj = make('template'))); // keeps its place among its neighbours
      place.append(this.domObj);
    }
    const { clickHandler: actionHandler } = this;
    // Both are needed: a message without actionText goes to the kit unchanged even when the screen
    // listens.
    const listened = actionHandler && message?.actionText;
    componentsOf(this.domObj).MaterialSnackbar!.showSnackbar(
      listened ? { ...message, actionHandler } : message,
    );
  }

  override close(_firstLevel?: boolean, triggerAnimation?: boolean): void {
    super.close(true, triggerAnimation); // it may stand in a dialog
  }
}
publish({ MDSnackBar });
