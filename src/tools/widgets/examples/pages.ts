import type { ElementConfig } from '../../../shared/wire/element-config.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { Example } from '../example.ts';

const texts = ['1. Meeting at nine', '2. Ride through the hills', '3. Meal at the venue'];
const colors = ['#cfe6fc', '#fce6cf', '#d6f5d6'];

/** A container with three pages, by its name. */
const animations: Record<string, object> = {
  slide: { trigger: 'change', type: 'slide' },
  vertical: { trigger: 'change', type: 'slide', from: 'top' },
  flip: { trigger: 'change', type: 'flip' },
  vflip: { trigger: 'change', type: 'flip', rotation: 'vertical' },
  parallax: { trigger: 'change', type: 'parallax' },
  zoomout: { trigger: 'change', type: 'zoomout' },
  fade: { trigger: 'change', type: 'fade' },
  swipe: { trigger: 'swipe', type: 'slide' },
  flick: { trigger: 'swipe', type: 'parallax' },
};
const names = Object.keys(animations);
const buttonId = (name: string, place: number): string => `${name}-to${place}`;

const box = (name: string): ElementConfig => ({
  id: `${name}-box`,
  c: 'Container',
  s: { width: '220px', padding: '8px', margin: '8px', border: '1px solid #ccc' },
  children: [
    { id: `${name}-name`, c: 'Span', innerText: `${name} ` },
    ...texts.map((_, place) => ({
      id: buttonId(name, place),
      c: 'Button',
      innerText: String(place + 1),
      events: ['onClick'],
    })),
    {
      id: name,
      c: 'AltContainer',
      selectedPage: 0,
      animations: [JSON.stringify({ duration: 600, ...animations[name] })],
      children: texts.map((innerText, place) => ({
        id: `${name}-page${place}`,
        c: 'Container',
        innerText,
        s: { height: `${80 + place * 20}px`, padding: '12px', background: colors[place] },
      })),
    },
  ],
});

const select = (name: string, selectedPage: number): UiCommand[] => [
  { obj: name, id: 'updateElement', cnt: { selectedPage } },
];

/** Changes of page in every way, by buttons or by a finger. */
export const pages: Example = {
  elements: [
    {
      id: 'all',
      c: 'Container',
      s: { display: 'flex', flexWrap: 'wrap', maxHeight: '100%', overflow: 'auto' },
      children: names.map(box),
    },
  ],
  answers: Object.fromEntries(
    names.flatMap((name) => texts.map((_, place) => [buttonId(name, place), select(name, place)])),
  ),
};
