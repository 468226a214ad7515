import { resources } from '../resources.ts';

/** The club's fonts: its icons and its letters. */

/** The club's own icons with their code points in the icon font. */
const icons = {
  'icon-collina': 'e900',
  'icon-montagna': 'e901',
  'icon-mtb': 'e902',
  'icon-mtb-down': 'e903',
  'icon-mtb-up': 'e904',
  'icon-spades': 'e905',
  'icon-whip-live': 'e906',
  'icon-logo-strava': 'e907',
  'icon-facebook': 'e908',
};
export const iconRules = (selector: (name: string) => string): string =>
  Object.entries(icons)
    .map(([name, code]) => `${selector(name)}::before{font-family:icomoon;content:"\\${code}"}`)
    .join('');

const weights = { 300: 'Light', 400: 'Regular', 600: 'SemiBold', 700: 'Bold' };
const letters = Object.entries(weights)
  .map(
    ([weight, name]) =>
      `@font-face{font-family:Montserrat;font-weight:${weight};font-display:swap;` +
      `src:local("Montserrat ${name}"),local("Montserrat-${name}"),url('fonts/montserrat-${weight}.woff2') format("woff2")}`,
  )
  .join('');

export const fonts = `
@font-face {
  font-family: icomoon;
  font-display: block;
  src: url('${resources['icomoon-eot']}');
  src:
    url('${resources['icomoon-eot']}#iefix') format("embedded-opentype"),
    url('${resources['icomoon-woff']}') format("woff"),
    url('${resources['icomoon-ttf']}') format("truetype"),
    url('${resources['icomoon-svg']}#icomoon') format("svg");
}
[class^="icon-"],
[class*=" icon-"] {
  font-family: icomoon;
  font-style: normal;
  font-weight: normal;
  line-height: 1;
  text-transform: none;
}
${iconRules((name) => `.${name}`)}
${letters}
`;
