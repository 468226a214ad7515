import type { MDDialogActions } from '../../shared/widgets/md/dialogs.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { later, listen, owned } from '../runtime/element/owned.ts';
import { appContainer, Client, publish } from '../runtime/namespace.ts';
import { when, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { changeOf } from '../ui/report.ts';
import { downgrade, upgrade } from './kit.ts';
import { hideDialog, showDialog } from './native-dialog.ts';
import type { Place } from './place.ts';
import { box } from './plain.ts';

/** A dialog over the page. It stands beside its screen, where a mark keeps its place. */
export class MDDialog extends box({ words: ['mdl-dialog'] }) {
  declare domObj: HTMLDialogElement;

  override build(definition: WidgetDefinition): void {
    this.domObj = make('dialog');
    this.labelObj = make('template');
    this.updateElement(definition);
    this.attachEvents(definition.events);
    this.parent.appendChildObject(this, this.labelObj);
    appContainer().append(this.domObj); // keys and gestures are heard in there
    this.createChildren(definition);
    upgrade(this.domObj);
    owned(this, () => downgrade(this.domObj));
    listen(this, this.domObj, 'close', () => this.onClosed());
    this.visible ??= true;
    if (this.visible) later(this, 0, () => this.applyVisible()); // whoever inserts it moves its nodes first
  }

  override updateElement(set: PropertySet): void {
    const { visible } = set;
    delete set['visible'];
    super.updateElement(set);
    if (visible === undefined) return;
    this.visible = Boolean(visible);
    if (this.domObj.isConnected) this.applyVisible();
  }

  private applyVisible(): void {
    const { domObj, visible = false } = this;
    const home = appContainer();
    if (domObj.parentNode !== home) home.append(domObj);
    if (visible) showDialog(domObj);
    else hideDialog(domObj);
    this.visibilityChanged(visible);
  }

  /** By the user, unless the server side knows of it: else it could not show the dialog again. */
  private onClosed(): void {
    if (!this.visible || this.domObj.open) return;
    this.visible = false;
    this.visibilityChanged(false);
    Client.mainFrame.sendEvents([changeOf(this, 'visible', false)]);
  }

  override close(_firstLevel?: boolean, triggerAnimation?: boolean): void {
    hideDialog(this.domObj);
    super.close(true, triggerAnimation); // no node above takes it along
  }
}

const actions: Look<MDDialogActions, Place> = {
  words: ['mdl-dialog__actions', when('fullWidth', 'mdl-dialog__actions--full-width')],
};

publish({
  MDDialog,
  MDDialogTitle: box({ words: ['mdl-dialog__title'] }, 'div'),
  MDDialogContent: box({ words: ['mdl-dialog__content'] }, 'div'),
  MDDialogActions: box(actions, 'div'),
});
