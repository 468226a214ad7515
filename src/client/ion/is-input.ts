import type { Parent } from '../runtime/element/element.ts';
import { isWidget } from '../ui/is-widget.ts';

const inputs = [
  'IonInput',
  'IonAutoComplete',
  'IonSelect',
  'IonDateTime',
  'IonToggle',
  'IonRadio',
  'IonCheckbox',
];

export const isInput = (element: Parent): boolean => inputs.some((name) => isWidget(element, name));
