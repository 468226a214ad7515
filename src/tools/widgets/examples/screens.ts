import type { ElementConfig } from '../../../shared/wire/element-config.ts';
import type { Example } from '../example.ts';

const title = (id: string, innerText: string): ElementConfig => ({ id, c: 'IonTitle', innerText });
const text = (id: string, innerText: string): ElementConfig => ({ id, c: 'Container', tag: 'p', innerText });
const button = (id: string, label = id): ElementConfig => ({
  id,
  c: 'IonButton',
  label,
  events: ['onClick'],
});

/** A page with a bar, enough to scroll, and whatever else is given. */
function page(id: string, name: string, bar: object, ...content: ElementConfig[]) {
  const texts = Array.from({ length: 40 }, (_, at) => text(`${id}-p${at}`, `${name}, line ${at + 1}`));
  const add = { id: `${id}-add`, c: 'IonButton', icon: 'add-circle', iconPosition: 'only', color: 'light' };
  const navBar = {
    id: `${id}-bar`,
    c: 'IonNavBar',
    color: 'primary',
    children: [title(`${id}-title`, name), { id: `${id}-buttons`, c: 'IonButtons', children: [add] }],
  };
  return {
    id,
    c: 'IonPage',
    children: [
      { id: `${id}-header`, c: 'IonHeader', children: [{ ...navBar, ...bar }] },
      { id: `${id}-content`, c: 'IonContent', padding: 'padding', children: [...content, ...texts] },
    ] as ElementConfig[],
  };
}

const footer: ElementConfig = {
  id: 'footer',
  c: 'IonFooter',
  children: [{ id: 'footer-bar', c: 'IonToolbar', children: [title('footer-title', 'Footer')] }],
};

const cell = (id: string, { height, ...sizes }: { height?: string }): ElementConfig => ({
  id,
  c: 'IonCol',
  s: { border: '1px solid #aaa', background: '#eef', height },
  innerText: JSON.stringify(sizes),
  ...sizes,
});
const rows: [object, object[]][] = [
  [{}, [{}, {}, {}]],
  [{}, [{ xs: 2 }, { xs: 10 }]],
  [
    {},
    [
      { xs: 12, sm: 6, lg: 3 },
      { xs: 12, sm: 6, lg: 3 },
      { xs: 12, sm: 6, lg: 3 },
    ],
  ],
  [{}, [{ xs: 'auto' }, { xs: 'fluid' }]],
  [{}, [{ xs: 4, offsetXs: 4 }]],
  [{ justifyContent: 'between' }, [{ xs: 3 }, { xs: 3 }]],
  [{ alignItems: 'center' }, [{ xs: 3, height: '60px' }, { xs: 3 }, { xs: 3, alignSelf: 'end' }]],
];
const grid: ElementConfig = {
  id: 'grid',
  c: 'IonGrid',
  children: rows.map(([row, cells], at) => ({
    id: `row${at}`,
    c: 'IonRow',
    ...row,
    children: cells.map((sizes, place) => cell(`cell${at}-${place}`, sizes)),
  })),
};

const full = page('page', 'Page', { backButton: true, menuButton: true }, grid);
export const screen: Example = { elements: [{ ...full, children: [...full.children, footer] }] };

const select = (selectedPage: number) => ({ obj: 'stack', id: 'updateElement', cnt: { selectedPage } });
/** Two pages that slide over each other, and a popup over them. */
export const navigation: Example = {
  elements: [
    {
      id: 'stack',
      c: 'IonNavController',
      selectedPage: 0,
      animations: [JSON.stringify({ trigger: 'change', type: 'parallax', duration: 350, easing: 'ease' })],
      children: [
        page('first', 'First page', {}, button('next')),
        page('second', 'Second page', { backButton: true }, button('ask')),
      ],
    },
  ],
  answers: {
    next: [{ id: 'historyPush', cnt: {} }, select(1)],
    ask: [{ id: 'confirm', cnt: { txt: 'Go back?', cbId: 'ask' } }],
    'stack onBack': [select(0)],
    'stack onEdgeSwipe': [select(0)],
  },
};

const menu: ElementConfig = {
  id: 'menu',
  c: 'IonMenu',
  visible: false,
  children: [
    { id: 'menu-bar', c: 'IonToolbar', color: 'dark', children: [title('menu-title', 'Menu')] },
    {
      id: 'menu-content',
      c: 'IonContent',
      padding: 'padding',
      children: [text('entry1', 'Home'), text('entry2', 'Profile'), button('entry3', 'Close')],
    },
  ],
};
const split = (more: object): Example => ({
  elements: [{ id: 'split', c: 'IonSplitPane', ...more, children: [menu, page('main', 'With a menu', {})] }],
  answers: { entry3: [{ obj: 'menu', id: 'updateElement', cnt: { visible: false } }] },
});
export const sideMenu = split({ when: 'never' });
export const splitPane = split({ sidePaneMaxWidth: 300 });

const tab = (id: string, name: string, icon: string, more: object = {}): ElementConfig => ({
  id,
  c: 'IonTab',
  title: name,
  icon,
  children: [page(`${id}-page`, name, {})],
  ...more,
});
const tabsWith = (more: object): Example => ({
  elements: [
    {
      id: 'tabs',
      c: 'IonTabs',
      layout: 'icon-top',
      ...more,
      children: [
        tab('home', 'Home', 'home'),
        tab('news', 'News', 'paper', { badge: 3 }),
        tab('shop', 'Shop', 'cart', { disabled: true }),
        tab('profile', 'Profile', 'person'),
      ],
    },
  ],
});
export const tabs = tabsWith({ placement: 'bottom', color: 'dark' });
export const topTabs = tabsWith({
  placement: 'top',
  animations: [
    { trigger: 'change', type: 'slide' },
    { trigger: 'swipe', type: 'slide' },
  ].map((animation) => JSON.stringify(animation)),
});

const popup = (id: string, options: object, ...elements: ElementConfig[]) => [
  { id: 'openView', cnt: { id, type: 'view', req: {}, elements, options: { mode: 'popup', ...options } } },
  { id: 'historyPush', cnt: {} },
];
const closing = (id: string) => [{ id: 'closeView', cnt: { id } }];
const note = (close: string): ElementConfig => ({
  id: 'note',
  c: 'Container',
  s: { padding: '0 16px 12px' },
  children: [text('note-text', 'Something about the element beside it.'), button(close)],
});
export const popupViews: Example = {
  elements: [
    {
      id: 'stack',
      c: 'IonNavController',
      selectedPage: 0,
      children: [page('below', 'Popup views', {}, button('modal'), button('popover'), button('centred'))],
    },
  ],
  answers: {
    modal: popup(
      'modal-view',
      { modal: true, autoclose: true },
      page('over', 'Over it', {}, button('closeModal')),
    ),
    popover: popup('popover-view', { ref: { id: 'popover' } }, note('closePopover')),
    centred: popup('centred-view', { width: '300px' }, note('closeCentred')),
    closeModal: closing('modal-view'),
    closePopover: closing('popover-view'),
    closeCentred: closing('centred-view'),
    'stack onBack': ['modal-view', 'popover-view', 'centred-view'].flatMap(closing),
  },
};
