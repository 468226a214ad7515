import type { ElementConfig } from '../../../shared/wire/element-config.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { Example } from '../example.ts';

const changes = ['slide', 'vertical', 'flip', 'vflip', 'parallax', 'zoomout', 'fade', 'swipe', 'flick'];
const colours = ['#cfe8fc', '#d8f5d0', '#fde2c4'];
const texts = ['Meeting at nine', 'Up to the hut and a long rest', 'Down the north trail'];

/** What the definition of each change says beside its name. */
const definitions: Record<string, object> = {
  vertical: { type: 'slide', from: 'top' },
  vflip: { type: 'flip', rotation: 'vertical' },
  swipe: { trigger: 'swipe', type: 'slide' },
  flick: { trigger: 'swipe', type: 'parallax' },
};

/** One container for each change, with a button for each page. */
const boxOf = (type: string): ElementConfig => {
  const animation = { trigger: 'change', type, duration: 600, ...definitions[type] };
  const pages = texts.map((text, at) => ({
    id: `${type}-page-${at}`,
    class: 'Container',
    visible: true,
    innerText: `${at + 1}. ${text}`,
    style: { height: `${80 + at * 20}px`, padding: '12px', boxSizing: 'border-box', background: colours[at] },
  }));
  const buttons = texts.map((_, at) => ({
    id: `${type}-${at}`,
    class: 'Button',
    innerText: String(at + 1),
    events: ['onClick'],
  }));
  const container = {
    id: type,
    class: 'AltContainer',
    selectedPage: 0,
    animations: [JSON.stringify(animation)],
    events: ['onChangePage'],
    children: pages,
  };
  const style = { width: '220px', margin: '8px', padding: '8px', border: '1px solid #ccc' };
  const title = { id: `${type}-title`, class: 'Span', innerText: `${type} ` };
  return { id: `${type}-box`, class: 'Container', style, children: [title, ...buttons, container] };
};

const select = (type: string, selectedPage: number): UiCommand[] => [
  { obj: type, id: 'updateElement', cnt: { selectedPage } },
];

export const pageChanges: Example = {
  elements: [
    {
      id: 'all',
      class: 'Container',
      style: {
        display: 'flex',
        flexWrap: 'wrap',
        alignContent: 'flex-start',
        overflow: 'auto',
        height: '100%',
      },
      children: changes.map(boxOf),
    },
  ],
  answers: Object.fromEntries(
    changes.flatMap((type) => texts.map((_, at) => [`${type}-${at}`, select(type, at)])),
  ),
};
