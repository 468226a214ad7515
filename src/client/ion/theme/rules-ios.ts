import { stock, type ThemeColor } from './shades.ts';

/**
 * The rules of the "ios" look that name a colour, for pages that may not change the family's sheet: "%" in a selector
 * stands for the colour's name, "$0" to "$3" in the declarations for the colour and its shades.
 */

type Rule = readonly [selector: string, declarations: string, only?: readonly ThemeColor[]];
type Block = readonly [colors: readonly ThemeColor[], ...rules: Rule[]];

const five: ThemeColor[] = ['secondary', 'danger', 'light', 'dark', 'bright'];
const all: ThemeColor[] = ['primary', 'secondary', 'danger', 'light', 'dark', 'vibrant', 'bright'];
const primary: ThemeColor[] = ['primary'];
const danger: ThemeColor[] = ['danger'];
const dark: ThemeColor[] = ['dark'];

const spinners = (look: string): Block => {
  const own = `.spinner-${look}-%`;
  return [
    five,
    [`${own}.spinner-ios line, ${own}.spinner-ios-small line, ${own}.spinner-crescent circle`, 'stroke: $0'],
    [`${own}.spinner-bubbles circle, ${own}.spinner-circles circle, ${own}.spinner-dots circle`, 'fill: $0'],
  ];
};

const marked = 'h1 h2 h3 h4 h5 h6 p span a:not([button]) small b i strong em sub sup ion-icon';
const filled = 'border-color: $0; background-color: $0';
const outlined = 'border-color: $0; color: $0';

const blocks: Block[] = [
  spinners('ios'),
  spinners('md'),
  [primary, ['a', 'color: $0']],
  [
    all,
    [
      marked
        .split(' ')
        .map((tag) => `${tag}[%]`)
        .join(', '),
      'color: $0',
    ],
  ],
  [danger, ['.action-sheet-destructive', 'color: $0']],
  [
    primary,
    ['.alert-radio[aria-checked="true"] .alert-radio-label', 'color: $0'],
    ['.alert-radio[aria-checked="true"] .alert-radio-inner', 'border-color: $0'],
    ['.alert-checkbox[aria-checked="true"] .alert-checkbox-icon', filled],
    ['.alert-button', 'color: $0'],
    ['ion-badge', 'background-color: $0'],
  ],
  [all, ['.badge-%', 'background-color: $0']],
  [
    primary,
    ['.button', 'background-color: $0'],
    ['.button.activated', 'background-color: $2'],
    ['.button-outline', outlined],
    ['.button-outline.activated', 'background-color: $0'],
    ['.button-clear', 'color: $0'],
    ['.button-clear:hover:not(.disable-hover)', 'color: $0'],
  ],
  [
    all,
    ['.button-%', 'background-color: $0'],
    ['.button-%.activated', 'background-color: $2'],
    ['.button-outline-%', outlined],
    ['.button-outline-%.activated', 'background-color: $0'],
    ['.button-clear-%', 'color: $0'],
    ['.button-clear-%:hover:not(.disable-hover)', 'color: $0'],
  ],
  [dark, ['ion-card ion-card-title', 'color: $0']],
  [primary, ['.checkbox-checked', filled]],
  [all, ['ion-checkbox[%] .checkbox-checked', filled]],
  [all, ['ion-chip ion-icon[%]', 'background-color: $0']],
  [dark, ['ion-item-divider', 'color: $0']],
  [all, ['ion-item-divider[%]', 'background-color: $0']],
  [all, ['ion-label[%]', 'color: $0']],
  [
    primary,
    ['.picker-button, .picker-button.activated', 'color: $0'],
    ['.radio-checked .radio-inner', 'border-color: $0'],
    ['.item-radio-checked ion-label', 'color: $0'],
  ],
  [
    all,
    ['ion-radio[%] .radio-checked', 'color: $0'],
    ['ion-radio[%] .radio-checked .radio-inner', 'border-color: $0'],
  ],
  [primary, ['.range-bar-active', 'background: $0'], ['.range-tick-active', 'background: $0']],
  [all, ['ion-range[%] .range-bar-active, ion-range[%] .range-tick-active', 'background: $0']],
  [
    all,
    ['ion-searchbar[%] .searchbar-ios-cancel', 'color: $0'],
    ['ion-searchbar[%] .searchbar-ios-cancel:hover:not(.disable-hover)', 'color: $2'],
    ['.toolbar[%] ion-searchbar .searchbar-ios-cancel', 'color: $primary', ['light', 'bright']],
  ],
  [primary, ['.segment-button', outlined], ['.segment-button.segment-activated', 'background-color: $0']],
  [
    all,
    ['ion-segment[%] .segment-button', outlined],
    ['ion-segment[%] .segment-button.segment-activated', 'background-color: $0'],
    ['.toolbar[%] .segment-button.segment-activated', 'color: $0'],
  ],
  [primary, ['.tab-button:hover:not(.disable-hover), .tab-button[aria-selected="true"]', 'color: $0']],
  [all, ['ion-tabs[%] ion-tabbar', 'border-color: $3; background-color: $0']],
  [primary, ['.toggle-checked', 'background-color: $0']],
  [all, ['ion-toggle[%] .toggle-checked', 'background-color: $0']],
  [
    primary,
    ['.bar-button-outline', outlined],
    ['.bar-button-outline.activated', 'background-color: $0'],
    ['.bar-button-solid', 'background-color: $0'],
    ['.bar-button-solid.activated', 'background-color: $2'],
    ['.bar-button-default', 'color: $0'],
    ['.bar-button-default:hover:not(.disable-hover)', 'color: $0'],
  ],
  [
    all,
    ['.toolbar[%] .toolbar-background', 'border-color: $3; background: $0'],
    ['.bar-button-%', 'color: $0'],
    ['.bar-button-%:hover:not(.disable-hover)', 'color: $0'],
    ['.bar-button-outline-%', 'border-color: $2; color: $2'],
    ['.bar-button-outline-%.activated', 'background-color: $2'],
    ['.bar-button-solid-%', 'background-color: $0'],
    ['.bar-button-solid-%.activated', 'background-color: $2'],
  ],
  [all, ['.swipe-menu-item.%', 'background-color: $0']],
  [danger, ['.alert-button-destructive', 'color: $0']],
  [all, ['.text-%', 'color: $0']],
  [all, ['.back-%', 'background-color: $0']],
];

const textOf = (color: ThemeColor, shade: number): string =>
  (shade === 0 && stock[color].name) || stock[color].texts[shade]!;

function write([selector, declarations]: Rule, color: ThemeColor): string {
  const css = declarations
    .replace('$primary', textOf('primary', 0))
    .replace(/\$(\d)/g, (_, shade: string) => textOf(color, Number(shade)));
  return `${selector.replaceAll('%', color)} { ${css}; }`;
}

/** All rules, in the stock colours. */
export const bulkCSSUpdateIOS = (): string[] =>
  blocks.flatMap(([colors, ...rules]) =>
    colors.flatMap((color) =>
      rules.filter(([, , only]) => !only || only.includes(color)).map((rule) => write(rule, color)),
    ),
  );

/** What the rules above would colour too much. */
export const bulkCSSUpdateExtra = (): string[] => [
  '.button-outline { background-color: transparent; }',
  '.button-clear { border-color: transparent; background-color: transparent; }',
  '.button-clear.activated { background-color: transparent; }',
];
