import { state } from '../process/state.ts';

/** Texts by their resource ids. */
export type Texts = Record<string, string>;

/** The translations of the process: a table of texts for each language code, and two members of its own. */
export interface Translations {
  /** Whose table serves a language that has none. */
  defaultLangCode?: string;
  /** The addresses of the files that were loaded, or could not be. */
  cache?: Texts;
  [langCode: string]: Texts | string | undefined;
}

/** A text with the key of its translations. */
export interface TranslatableText {
  id?: string;
  /** The language that is wanted. */
  lc?: string | undefined;
  /** The text in the app's own language. */
  t: string;
}

/** The text in the language that is wanted, with "@name" replaced by the parameter of that name. */
export function t(text: string | TranslatableText, params?: Record<string, unknown>): string {
  let result = typeof text === 'string' ? text : translated(text);
  for (const [name, value] of Object.entries(params ?? {})) {
    result = result.replaceAll(`@${name}`, () => (value || value === 0 ? String(value) : ''));
  }
  return result;
}

function translated({ id, lc, t: own }: TranslatableText): string {
  if (!id || !lc) return own;
  const table = tableOf(lc) ?? tableOf(state.i18m?.defaultLangCode);
  return table?.[id] || own;
}

function tableOf(langCode: string | undefined): Texts | undefined {
  const table = langCode ? state.i18m?.[langCode] : undefined;
  return typeof table === 'object' ? table : undefined;
}

/** The two letters of a client's language, or the app's default when nothing is translated into that language. */
export function langCodeOf(language: string): string {
  const code = language.slice(0, 2);
  return tableOf(code) ? code : (state.i18m?.defaultLangCode ?? code);
}
