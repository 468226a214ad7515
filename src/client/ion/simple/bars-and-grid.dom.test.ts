import { beforeEach, expect, test, vi } from 'vitest';
import { FakeServer, nodeOf } from '../../../../test/setup/client.ts';
import { pictureOf } from '../../../../test/setup/picture.ts';
import type { ElementConfig } from '../../../shared/wire/element-config.ts';
import '../../base/simple.ts';
import { widthOf } from '../menu/split-pane.ts';
import '../nav/nav-bar.ts';
import { Ion } from '../platform.ts';
import './grid.ts';
import './text.ts';
import './toolbar.ts';

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer();
  Ion.platform = 'md';
});

const attributes = (id: string): string => {
  const known = new Set(['id', 'class']);
  return nodeOf(id)
    .getAttributeNames()
    .filter((name) => !known.has(name))
    .join(' ');
};

test.each<[string, object, string, object, string]>([
  [
    'IonToolbar',
    { color: 'dark', noBorderTop: true },
    'dark no-border-top',
    { color: 'light' },
    'no-border-top light',
  ],
  ['IonGrid', { fixed: true, noPadding: true }, 'fixed no-padding', { fixed: false }, 'no-padding'],
  [
    'IonRow',
    { alignItems: 'center', justifyContent: 'end', verticalAlign: 'start', noWrap: true },
    'start nowrap align-items-center justify-content-end',
    { alignItems: '', noWrap: false },
    'start justify-content-end',
  ],
  [
    'IonCol',
    { xs: 2, sm: 10, md: 'fluid', lg: 'auto', offsetXs: 3, offsetMd: 2 },
    'col-2 col-sm-10 col-md col-lg-auto offset-3 offset-md-2',
    { sm: 6 },
    'col-2 col-md col-lg-auto offset-3 offset-md-2 col-sm-6',
  ],
])('%s shows its properties as attributes', (widget, first, expected, change, then) => {
  server.open({ id: 'one', class: widget, ...first });
  expect(attributes('one')).toBe(expected);
  server.send({ obj: 'one', id: 'updateElement', cnt: change });
  expect(attributes('one')).toBe(then);
});

test('a bar looks the same whether a child was there from the start, has come later, or has gone', () => {
  const parts = [
    { id: 'left', class: 'IonButtons' },
    { id: 'title', class: 'IonTitle', innerText: 'Lake' },
    { id: 'right', class: 'IonButtons' },
    { id: 'text', class: 'Span' },
  ];
  const draw = (children: ElementConfig[]): string => {
    server.open(structuredClone({ id: 'bar', class: 'IonToolbar', children }));
    return shown();
  };
  const shown = (): string => pictureOf(nodeOf('bar'), () => true);
  const whole = draw(parts);
  for (const [place, child] of parts.entries()) {
    const without = draw(parts.filter((one) => one !== child));
    server.send({ obj: 'bar', id: 'insertBefore', cnt: { child: { ...child }, sib: parts[place + 1]?.id } });
    expect(shown()).toBe(whole);
    server.send({ obj: 'bar', id: 'removeChild', cnt: { id: child.id } });
    expect(shown()).toBe(without);
  }
});

test.each([
  ['ios', undefined, 'arrow Back'],
  ['ios', '<', 'arrow '],
  ['ios', 'Close', ' Close'],
  ['md', 'Close', 'arrow'],
] as const)('on %s the back button with the text %s shows "%s"', (look, backButtonText, expected) => {
  Ion.platform = look;
  server.open({ id: 'bar', class: 'IonNavBar', backButton: true, ...(backButtonText && { backButtonText }) });
  const button = nodeOf('bar').querySelector('.back-button')!;
  const arrow = button.querySelector<HTMLElement>('ion-icon')!;
  const parts = [
    arrow.style.display === 'none' ? '' : 'arrow',
    button.querySelector('.back-button-text')?.textContent,
  ];
  expect(parts.filter((part) => part !== undefined).join(' ')).toBe(expected);
  server.send({ obj: 'bar', id: 'updateElement', cnt: { backButton: false } });
  expect(nodeOf('bar').querySelector('.back-button')).toBeNull();
});

test('the back button stands before that of the menu, whichever comes first', () => {
  server.open({ id: 'bar', class: 'IonNavBar', menuButton: true });
  server.send({ obj: 'bar', id: 'updateElement', cnt: { backButton: true } });
  const names = [...nodeOf('bar').querySelectorAll('button')].map((button) =>
    button.getAttribute('aria-label'),
  );
  expect(names).toEqual(['Back', 'Menu']);
});

test('a bar that the status bar does not reach gets no room for it while its page is hidden', () => {
  const top = vi.spyOn(HTMLElement.prototype, 'offsetTop', 'get').mockReturnValue(100);
  server.open({ id: 'bar', class: 'IonNavBar' });
  top.mockReturnValue(0); // as of all that is hidden
  server.send({ obj: 'bar', id: 'updateElement', cnt: { className: 'mine' } });
  top.mockRestore();
  expect(nodeOf('bar').className).toBe('toolbar show-navbar mine');
});

test('the bar beside a menu has a button for it, the bar in the menu has none', () => {
  const bar = (id: string) => ({ id, class: 'IonNavBar' });
  server.open({ id: 'menu', class: 'IonMenu', children: [bar('inside')] }, bar('beside'));
  const buttons = [...document.querySelectorAll('.bar-button-menutoggle')];
  expect(buttons.map((button) => button.parentElement!.id)).toEqual(['beside']);
});

test.each([
  ['lg', 992],
  ['never', 9999],
  ['600px', 600],
  [600, 600],
  ['huge', undefined],
  ['constructor', undefined],
])('a split pane takes "%s" as a width of %s', (when, width) => {
  expect(widthOf(when)).toBe(width);
});
