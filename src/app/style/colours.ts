/** The classes that colour letters and grounds. */

const orange = '#FF9800';
/** The theme's red is too dark for letters on a card. */
export const lightRed = '#ff5252';
const colours: Readonly<Record<string, string>> = {
  white: '#fff',
  ...Object.fromEntries(
    ['primary', 'secondary', 'light', 'dark', 'bright', 'vibrant', 'green', 'blue', 'teal', 'lime'].map(
      (name) => [name, `$${name}`],
    ),
  ),
  orange,
  danger: lightRed,
};
const backgrounds: Readonly<Record<string, string>> = {
  primary: '$primary',
  secondary: '$secondary',
  danger: '$danger',
  dark: '$dark',
  'dark-soft': '$darksoft',
  green: '$green',
  transparent: 'transparent',
  orange,
  lime: '#CDDC39',
};
export const colourRules = [
  ...Object.entries(colours).map(([name, value]) => `.color-${name}{color:${value} !important}`),
  ...Object.entries(backgrounds).map(([name, value]) => `.bg-${name}{background-color:${value} !important}`),
].join('');
