import type { Theme } from '../../server/core/session/session.ts';
import { unCamelCase } from '../../server/core/text/style-values.ts';

/** The colours and switches of the app: "$" and a name stands for the value in styles and in names of style sheets. */
export const theme = {
  primary: '#e5550c',
  secondary: '#da9b34',
  dark: '#1a1a18',
  gray1: '#191F28',
  gray2: '#4A4A4A',
  gray3: '#B6B6B7',
  gray4: '#D8D8D8',
  gray5: '#F0F0F0',
  gray6: '#F8F9FA',
  /** The device object turns it to "ios" on such a phone. */
  ionPlatform: 'md',
  danger: '#eb0028',
  light: '#F4F4F4',
  bright: '#ffe811',
  vibrant: '#a7a9ab',
  /** The widgets let the phone answer a touch. */
  haptic: 'true',
  darksoft: '#292929',
  darksoft2: '#404040',
  green: '#4CAF50',
  blue: '#2196F3',
  lime: '#CDDC39',
  teal: '#009688',
} satisfies Theme;

/** Names in styles that Safari knew with a prefix only. */
const prefixed = [
  'alignItems',
  'flex',
  'flexDirection',
  'flexWrap',
  'justifyContent',
  'transform',
  'flexGrow',
  'flexShrink',
  'alignSelf',
  'flexFlow',
  'inlineFlex',
  'order',
  'alignContent',
];
export const style = Object.fromEntries(
  prefixed.map((name) => {
    const dashed = unCamelCase(name);
    return [name, `$ua=safari:-webkit-${dashed};${dashed}`];
  }),
);
