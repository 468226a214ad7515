import { cleanMarkup } from '../../web/clean-markup.ts';
import { state } from '../state.ts';

/** The launcher's texts: the page carries its own, and the configuration may replace them. */

/** The table writes most ids with a "_" for each "-". */
export function t(id: string): string | undefined {
  const { strings } = state.config;
  const name = [id, id.replaceAll('-', '_')].find((one) => Object.hasOwn(strings, one));
  return (name && strings[name]) || undefined;
}

export function translate(): void {
  document.title = t('title') ?? document.title;
  for (const element of [...document.querySelectorAll('[id]')].reverse()) {
    const text = t(element.id);
    if (text && element.ariaLabel) element.ariaLabel = text;
    else if (text && element.textContent) setText(element, text);
  }
}

/** Puts a text into an element; one whose id ends in "HTML" takes markup. */
export function setText(element: Element, text: string): void {
  if (element.id.endsWith('HTML')) element.replaceChildren(cleanMarkup(text));
  else element.textContent = text;
}
