import { state } from '../process/state.ts';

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
  const { i18m, defaultLangCode } = state;
  const table = i18m?.[lc] ?? (defaultLangCode ? i18m?.[defaultLangCode] : undefined);
  return table?.[id] || own;
}
