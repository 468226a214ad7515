import type { ElementConfig, Requirements } from '../../shared/wire/element-config.ts';
import type { UiCommand } from '../../shared/wire/ui-command.ts';

/** A screen with some widgets to look at. */
export interface Example {
  elements: ElementConfig[];
  /** The widget family that they are of, when it isn't the mobile one. */
  family?: 'bs' | 'md';
  /** What they need loaded beside the family. */
  requirements?: Requirements;
  /** What the server side would send after a click on the element with that id, or after "pages onBack" and the like. */
  answers?: Record<string, UiCommand[]>;
}
