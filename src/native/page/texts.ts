import { cleanMarkup } from '../../web/clean-markup.ts';
import { state } from '../state.ts';

/** The launcher's texts: the page carries its own, and the configuration may replace them. */

/** Every "-" of the id counts as "_", so ids that the table writes with a "-" are never found here. */
export function t(id: string): string | undefined {
  const name = id.replaceAll('-', '_');
  return (Object.hasOwn(state.config.strings, name) && state.config.strings[name]) || undefined;
}

export function translate(): void {
  document.title = t('title') ?? document.title;
  for (const element of [...document.querySelectorAll('[id]')].reverse()) {
    const text = element.textContent ? t(element.id) : undefined;
    if (text) setText(element, text);
  }
}

/** Puts a text into an element; one whose id ends in "HTML" takes markup. */
export function setText(element: Element, text: string): void {
  if (element.id.endsWith('HTML')) element.replaceChildren(cleanMarkup(text));
  else element.textContent = text;
}
