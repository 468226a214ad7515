import type { BSForm as Properties } from '../../shared/widgets/bs/forms.ts';
import { Container } from '../base/container/container.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { isNew, when, type Look } from '../ui/class-words.ts';
import { takeEvent } from '../ui/events.ts';
import { eventOf } from '../ui/report.ts';
import { applyLook } from './helper.ts';
import { BSInput } from './input/input.ts';
import { side, type Place } from './place.ts';

const look: Look<Properties, Place> = {
  styling: ['inline', 'horizontal'],
  words: [
    (_, { inBar }) => inBar && 'navbar-form',
    when('inline', 'form-inline'),
    when('horizontal', 'form-horizontal'),
    side,
  ],
};

/** A form of the page that tells the server side when it is submitted, and leads nowhere else. */
export class BSForm extends Container {
  declare horizontal?: boolean;
  declare sendSubmit: boolean;

  override build(definition: WidgetDefinition): void {
    super.build({ ...definition, tag: 'form' });
    const onSubmit = (event: Event): void => {
      event.preventDefault();
      if (!this.sendSubmit || event.target !== this.domObj) return;
      Client.mainFrame.sendEvents([eventOf(this, 'onSubmit', this.saveEvent(event))]);
    };
    this.domObj.addEventListener('submit', onSubmit, true);
  }
  override attachEvents(names?: string[]): void {
    this.sendSubmit = takeEvent(names, 'onSubmit');
    super.attachEvents(names);
  }
  override updateElement(set: PropertySet): void {
    const { horizontal } = this;
    const first = isNew(this);
    applyLook(this, set, look);
    super.updateElement(set);
    if (first || Boolean(horizontal) === Boolean(this.horizontal)) return;
    for (const field of this.getElements(BSInput)) (field as BSInput).createDom();
  }
}
publish({ BSForm });
