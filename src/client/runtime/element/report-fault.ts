import { Client } from '../namespace.ts';
import type { Element } from './element.ts';

/** Notes in the server's trace what is wrong with something that a widget was given. */
export function reportFault(widget: Element, message: string): void {
  const content = { id: widget.id, error: { message } };
  Client.mainFrame.sendEvents([{ id: 'onUpdateElementError', content }]);
}
