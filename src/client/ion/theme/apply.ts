import { Client } from '../../runtime/namespace.ts';
import { Ion } from '../platform.ts';
import { bulkCSSUpdateExtra, bulkCSSUpdateIOS } from './rules-ios.ts';
import { colorMap, recolor, softened, stock } from './shades.ts';

/** Puts the colours of the app's theme in place of the stock ones. */

/** What is in the addresses of the family's own sheets. */
const ownPath = '/kit-';

let isDone = false;

/** Does its work once in the life of the page: every new page asks for it, and the theme may come late. */
export function updateCssRules(): void {
  if (isDone) return;
  const { theme, hasTheme } = Client.mainFrame;
  if (!hasTheme) return console.error('Client theme not found');
  isDone = true;
  const map = colorMap(theme);
  if (!map.size) return;
  const inTheme = recolor(map);
  const mayRewrite = theme['simulateBulkCSSUpdate'] !== 'true';
  const ownSheet =
    mayRewrite && [...document.styleSheets].filter((sheet) => rewrite(sheet, inTheme)).find(isOwn);
  if (ownSheet) soften((ownSheet.cssRules[0] as CSSStyleRule).style, theme);
  else if (Ion.platform === 'ios') addRules(inTheme);
}

/** The tones that no text of a page's stands for. */
function soften(names: CSSStyleDeclaration, theme: Readonly<Record<string, unknown>>): void {
  for (const name of Object.keys(stock)) {
    const color = theme[name] as string | undefined;
    if (color) names.setProperty(`--ion-${name}-soft`, softened(color));
  }
}

const isOwn = ({ href }: CSSStyleSheet): boolean => Boolean(href?.includes(ownPath));

/** False for a sheet that the page may not read. */
function rewrite(sheet: CSSStyleSheet, inTheme: (css: string) => string): boolean {
  let rules: CSSRuleList;
  try {
    rules = sheet.cssRules;
  } catch {
    return false; // it comes from another place, or from a file
  }
  // The build has put all colours of the family into its first rule.
  for (const rule of isOwn(sheet) ? [rules[0]!] : rules) {
    const { style } = rule as CSSStyleRule;
    if (!style) continue;
    const stock = style.cssText; // made anew at each reading
    const css = inTheme(stock);
    if (css !== stock) style.cssText = css;
  }
  return true;
}

/** Writes the colours into a sheet of its own, before the app's. */
function addRules(inTheme: (css: string) => string): void {
  const changed = bulkCSSUpdateIOS().flatMap((rule) => {
    const css = inTheme(rule);
    return css === rule ? [] : [css];
  });
  const sheet = document.createElement('style');
  sheet.textContent = [...changed, ...bulkCSSUpdateExtra()].map((rule) => `${rule}\n`).join('');
  const own = [...document.head.querySelectorAll('style')].at(-1);
  if (own) own.before(sheet);
  else document.head.append(sheet);
  console.warn(`CSS bulk updated - ${changed.length} rules`);
}
