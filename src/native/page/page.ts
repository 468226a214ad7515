import { config as stock } from '../config.ts';
import { state } from '../state.ts';
import { ac, rc, setClass } from './classes.ts';
import { classesOf, type Page } from './screens.ts';

/** Turns the launcher's pages, and says there what is wrong with a form. */

export function showPage(page: Page): void {
  state.page = page;
  for (const change of classesOf(page, state.isOffline)) setClass(...change);
  clearErrors();
}

const errorAreas = ['signup', 'connect', 'login', 'getpwd'].map((page) => `form-${page}-errors`);

export function clearErrors(): void {
  for (const id of errorAreas) rc(id, 'visible');
  for (const marked of document.querySelectorAll('#container-main .error')) marked.classList.remove('error');
}

/** Marks a field, if one is named, and shows a text under the form on screen, if there is one. */
export function setError(field: string, text: string): void {
  const area = `form-${state.page}-errors`;
  ac(area, 'visible');
  const shown = document.getElementById(area);
  if (shown) shown.textContent = text;
  if (field) ac(field, 'error');
}

export function getPrimaryButton(): string {
  const { primaryButton, developerMode, lumLogin, lumSignup } = state.config;
  if (primaryButton) return primaryButton;
  if (developerMode) return 'btn-connect';
  if (lumLogin) return 'btn-login';
  return lumSignup ? 'btn-signup' : 'btn-connect';
}

// ---- Colours ----

const stockColors = { accentColor: 'rgb(55, 179, 73)', activeColor: 'rgb(37, 120, 49)' };
const stockTheme = { accentColor: stock.theme.accentColor, activeColor: stock.theme.activeColor };

/** The theme's colours take the place of the stock ones, which stand in the style sheet in this form. */
export function colorPage(): void {
  for (const name of ['accentColor', 'activeColor'] as const) {
    const color = state.config.theme[name];
    if (color && color !== stockTheme[name]) setColor(stockColors[name], color);
  }
}

export function setColor(old: string, color: string): void {
  for (const { style } of styleRules()) {
    const text = style.cssText;
    if (/background|border/.test(text) && text.includes(old)) style.cssText = text.replaceAll(old, color);
  }
}

function styleRules(): CSSStyleRule[] {
  return [...document.styleSheets].flatMap((sheet) => {
    try {
      return [...sheet.cssRules].filter((rule): rule is CSSStyleRule => 'style' in rule);
    } catch {
      return []; // a sheet of another place
    }
  });
}
