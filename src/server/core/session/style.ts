import { shorten, transStyleMap } from '../../../shared/wire/short-keys.ts';
import { firstValue, replaceParameter, unCamelCase } from '../text/style-values.ts';
import type { Session } from './session.ts';

const withoutBreaks = (text: unknown): string =>
  typeof text === 'string' ? text.replace(/[\r\n]/g, '') : '';

/** Adapts a style sheet to the session's device and theme. */
export function customizeStyle({ style, theme, device }: Session, css: string): string {
  for (const [name, value] of Object.entries(style)) {
    const statements = withoutBreaks(value);
    if (statements) css = replaceParameter(unCamelCase(name), statements, css, device, true);
  }
  for (const [name, value] of Object.entries(theme)) {
    const statements = withoutBreaks(value);
    if (statements) css = replaceParameter(name, statements, css, device);
  }
  return css;
}

/** The name under which the client applies a style entry; nothing when its device has none. */
export function findStylePropValue(
  { style, device }: Session,
  name: string,
  short?: boolean,
): string | undefined {
  if (!Object.hasOwn(style, name)) return short ? shorten(transStyleMap, name) : name;
  return firstValue(withoutBreaks(style[name]), device);
}
