import { Element, type WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';

/** A native field; what the user enters is reported when the field is left. */
export class Input extends Element {
  override build(definition: WidgetDefinition): void {
    this.create(document.createElement('input'), definition);
  }

  override attachEvents(names: string[] = []): void {
    super.attachEvents(names.filter((name) => name !== 'onChange'));
    this.domObj.addEventListener('change', (event) => {
      const events = this.sendProp('value');
      if (names.includes('onChange'))
        events.push({ obj: this.id, id: 'onChange', content: this.saveEvent(event) });
      Client.mainFrame.sendEvents(events);
    });
  }
}
publish({ Input });
