import type { Requirements } from '../../shared/wire/element-config.ts';
import type { Element } from '../runtime/element/element.ts';
import { Client } from '../runtime/namespace.ts';

const files: Requirements = {
  'objects/wrappers/options-editor/options-editor.css': { type: 'cs', name: 'options-editor' },
  'objects/wrappers/options-editor.js': { type: 'jc', name: 'options-editor' },
};

/** Shows the designer of a screen the options of a widget's library. Running apps never load the script for it. */
export function openOptionsEditor(widget: Element): void {
  const { mainFrame } = Client;
  if (!mainFrame.loadRequirements(files)) {
    mainFrame.processRequest([{ obj: widget.id, id: 'showEditor' }]); // it waits for them
    return;
  }
  (Client['editOptions'] as (widget: Element) => void)(widget);
}
