import { readFile } from 'node:fs/promises';
import esbuild from 'esbuild';
import postcss from 'postcss';

/** What is left of the old sheets: the rules of these selectors stand beside the widgets now. A line for each widget. */
const done = [
  /^\.ion-(ios|md|logo)-/, // the icon font's own sheet
  /^(\*|html|body|p|a|h\d|hr|b|strong|small|su[bp]|pre|code|kbd|samp|img|svg|figure|audio|canvas|progress|video|table|t[dh]|label|form|optgroup|span|i|em|template)\b/, // ground
  /^(input|select|textarea|button)(\[[^\]]*\]|::\S+)?( (div|span|ion-icon|ion-label))?$|^html input|^:(focus|active)$|^\[hidden|^\.(hide|sticky|focus-outline|enable-hover|click-block|app-root|disable-scroll|outer-content|nav-decor|slide-zoom|hidden-)/,
  /^(focus-ctrl|click-block|scroll-content|&)|^ion-(app|nav|page|content|header|footer|icon|img|scroll|fixed|grid|row|col|menu)(?!.*(::|\.toolbar|ion-title|ion-segment))/,
  /^\.(menu-|platform-mobile)|^\[(text-|no-|padding|margin|responsive|nav-|tab-portal|next-input|tappable|vertical-align)/,
  /^a?\.button|^ion-button-effect|^\[fab-/,
  /(?<!content-open )\.toolbar|^ion-(toolbar|navbar|title|buttons|header.|footer.)|\.(bar|back)-button/,
  /^ion-tab|^\[tabs|^\.(tab-|has-(icon|title))/,
  /^(ion-searchbar|\.searchbar|ion-segment|\.segment|ion-toggle|\.toggle)|ion-toggle|item-toggle/,
  /^(button)?\.item(?!.*(ion-(checkbox|radio|range|select|input|textarea|datetime)|text-input|-disabled|textarea|-ra))/, // rows
  /^\.input-wrapper|^(ion-icon)?\[item-|^\.input-has-\w+ ion-label/,
  /^ion-(avatar|thumbnail|note|label(?! \+)|list|item-|reorder)|^\.reorder/,
  /\b(ion-input|ion-textarea|text-input|inset-input|input-cover|input-has-focus|item-textarea)\b/,
  /\b(select|datetime)-|-(select|datetime)\b/,
  /\brange\b/,
  /^(?!.*(alert|type=)).*(checkbox|radio)/,
  /ion-chip/,
  /ion-card/,
  /^ion-badge|^\.badge-/,
  /swiper|ion-slide/,
  /alert|action-sheet|toast|loading|popover|modal|picker|^ion-backdrop/, // popups
  /spinner|refresher|infinite/,
];

const colors = /#(?:[\da-f]{3}){1,2}\b|rgb\([^)]*%\)|rebeccapurple/gi;

/** Some are halves that were cut off behind ten decimals, and go up. */
const fromPercent = (percent) => Math.round(percent * 2.55 + 1e-6);

function channelsOf(color) {
  if (color.startsWith('rgb')) return color.match(/[\d.]+/g).map(fromPercent);
  const digits = (color.startsWith('#') ? color : '#663399').slice(1);
  const pairs = (digits.length === 3 ? digits.replace(/./g, '$&$&') : digits).match(/../g);
  return pairs.map((pair) => Number.parseInt(pair, 16));
}

/** `properties` are the names of the colours, by their texts. */
export async function oldKit(look, properties, minify) {
  if (process.env.OLD_KIT === 'none') return '';
  const sheet = postcss.parse(await readFile(`src/assets/mobile-kit/${look}.css`, 'utf8'));
  sheet.walkRules((rule) => {
    const rest = rule.selectors.filter((selector) => !done.some((pattern) => pattern.test(selector)));
    if (!rest.length) rule.remove();
    else if (rest.length < rule.selectors.length) rule.selectors = rest;
  });
  const rules = sheet.toString().replace(colors, (color) => {
    const property = properties.get(`rgb(${channelsOf(color).join(', ')})`);
    return property ? `var(${property})` : color;
  });
  return (await esbuild.transform(rules, { loader: 'css', minify })).code;
}
