import type { Session } from '../../session/session.ts';
import { camelCase, replaceParameter } from '../../text/style-values.ts';

/** Puts the values for the session's device in place of the style and theme parameters in a style. */
export function handleParameters(app: Session, style: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(style)) {
    if (typeof value !== 'string') continue;
    replaceStyleParameters(app, style, name, value);
    replaceThemeParameters(app, style, name, value);
  }
  handleNames(app, style);
}

/**
 * The same for names alone. The values of elements stay as they were given until a client gets them, whoever has given them: of
 * two colours that bear each other's name one would be taken for the other.
 */
export function handleNames(app: Session, style: Record<string, unknown>): void {
  for (const name of Object.keys(style)) {
    const own = app.style[camelCase(name)];
    if (own === undefined || own === name) continue;
    const moved = replaceParameter(name, own, `$${name}`, app.device);
    if (moved === name) continue;
    // Still "$" and the name: there is nothing like it on this device.
    if (!moved.startsWith('$')) style[moved] = style[name];
    delete style[name];
  }
}

/** A value that names a parameter of the app's style map. */
export function replaceStyleParameters(
  app: Session,
  style: Record<string, unknown>,
  name: string,
  value: string,
): void {
  if (Object.hasOwn(app.style, value)) {
    style[name] = replaceParameter(value, app.style[value], `$${value}`, app.device);
  }
}

/** A value "$" and the name of a theme parameter. */
export function replaceThemeParameters(
  app: Session,
  style: Record<string, unknown>,
  name: string,
  value: string,
): void {
  const parameter = value.slice(1);
  if (!value.startsWith('$') || !Object.hasOwn(app.theme, parameter)) return;
  style[name] = replaceParameter(parameter, String(app.theme[parameter]), value, app.device);
}
