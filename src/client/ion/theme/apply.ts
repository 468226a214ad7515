import { Client } from '../../runtime/namespace.ts';
import { bulkCSSUpdateExtra, bulkCSSUpdateIOS } from './rules-ios.ts';
import { colorMap, namedColors, recolor } from './shades.ts';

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
  const names = namedColors(theme);
  const mayRewrite = theme['simulateBulkCSSUpdate'] !== 'true';
  const rewritten = mayRewrite
    ? [...document.styleSheets].filter((sheet) => rewrite(sheet, inTheme, names))
    : [];
  if (!rewritten.some(isOwn)) addRules(inTheme, names);
}

const isOwn = ({ href }: CSSStyleSheet): boolean => Boolean(href?.includes(ownPath));

/** False for a sheet that the page may not read. */
function rewrite(sheet: CSSStyleSheet, inTheme: (css: string) => string, names: string): boolean {
  let rules: CSSRuleList;
  try {
    rules = sheet.cssRules;
  } catch {
    return false; // it comes from another place, or from a file
  }
  if (isOwn(sheet)) {
    (rules[0] as CSSStyleRule).style.cssText = names; // the build has put all colours of the family there
    return true;
  }
  for (const rule of rules) {
    const { style } = rule as CSSStyleRule;
    if (!style) continue;
    const stock = style.cssText; // made anew at each reading
    const css = inTheme(stock);
    if (css !== stock) style.cssText = css;
  }
  return true;
}

/**
 * Writes the colours into a sheet of its own, before the app's. The rules stand in a layer, where those of the widgets win:
 * letters on a coloured bar stay white.
 */
function addRules(inTheme: (css: string) => string, names: string): void {
  const changed = bulkCSSUpdateIOS().flatMap((rule) => {
    const css = inTheme(rule);
    return css === rule ? [] : [css];
  });
  const sheet = document.createElement('style');
  sheet.textContent = `:root { ${names} }\n@layer {\n${[...changed, ...bulkCSSUpdateExtra()].join('\n')}\n}\n`;
  const own = [...document.head.querySelectorAll('style')].at(-1);
  if (own) own.before(sheet);
  else document.head.append(sheet);
  console.warn(`CSS bulk updated - ${changed.length} rules`);
}
