/*
 * Runs the tabs against a fake server and looks at three things: which page is displayed, which
 * one is selected, and what is reported back. The helpers turn each into short text or lists, so
 * that a test can compare them at once. Reading the reports empties them, so each look tells what
 * happened since the one before.
 */
import { beforeEach, expect, test } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../../test/setup/client.ts';
import { Ion } from '../platform.ts';
import type { IonTab } from './tab.ts';
import './tabs.ts';

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer();
  // Set again for each test, because the table at the end switches the shared platform to ios.
  Ion.platform = 'md';
});

/**
 * The later spread wins, so a test can replace the title or the children; without that a page has
 * one child and counts as having content.
 */
const tab = (id: string, more: object = {}): { id: string; class: string } => ({
  id,
  class: 'IonTab',
  ...{ title: id, children: [{ id: `${id}-text`, class: 'Span' }] },
  ...more,
});
const button = tab('button', { children: [] });
const open = (children: object[], more: object = {}): void => {
  server.open({
    id: 'tabs',
    class: 'IonTabs',
    events: ['onChangePage'],
    children: children as never,
    ...more,
  });
  // Throws away what opening has reported, so a test sees the results of its own steps.
  server.events();
};
const update = (obj: string, cnt: object): void => server.send({ obj, id: 'updateElement', cnt });
const linkOf = (id: string): HTMLElement => (elementOf(id) as IonTab).linkObj;
const press = (id: string): void => linkOf(id).click();
/**
 * Goes by the inline display alone. The ids are joined, so an empty text means that no page shows.
 */
const shown = (): string =>
  [...nodeOf('tabs').querySelectorAll<HTMLElement>('ion-tab')]
    .filter(({ style }) => style.display !== 'none')
    .map(({ id }) => id)
    .join();
const selected = (): string =>
  (elementOf('tabs').elements as IonTab[])
    .filter((one) => one.selected)
    .map(({ id }) => id)
    .join();
/**
 * A changed property becomes its bare value, a click becomes text, and a change of page the pair
 * of old and new index.
 */
const reports = (): unknown[] =>
  server.events().map(({ obj, id, content }) => {
    const { value, oldPage, newPage } = content as Record<string, unknown>;
    return id === 'chgProp' ? value : id === 'onClick' ? `${obj} clicked` : [oldPage, newPage];
  });

test('a press shows the page and tells it, the click on its button first', () => {
  open([tab('home'), tab('news', { events: ['onClick'] })]);
  expect([shown(), selected()]).toEqual(['home', 'home']);
  press('news');
  expect([shown(), selected()]).toEqual(['news', 'news']);
  expect(linkOf('news').getAttribute('aria-selected')).toBe('true');
  // The click comes first, then the new value of the selected page, then the change from 0 to 1.
  expect(reports()).toEqual(['news clicked', 1, [0, 1]]);
});

test('a page without content is only a button', () => {
  open([tab('home'), button]);
  press('button');
  // The empty page is selected and reported as page 1, yet "home" stays in view.
  expect([shown(), selected(), ...reports()]).toEqual(['home', 'button', 1, [0, 1]]);
  press('home');
  expect([shown(), selected()]).toEqual(['home', 'home']);
});

// A hidden page that is named is not replaced by another one, so nothing shows. When all pages are
// empty, the named one is shown nevertheless.
test.each([
  ['the first without a word', [tab('a'), tab('b')], {}, 'a'],
  ['the one that is named', [tab('a'), tab('b')], { selectedPage: 1 }, 'b'],
  ['none that is hidden', [tab('a'), tab('b', { visible: false })], { selectedPage: 1 }, ''],
  ['a page among empty ones too', [tab('a', { children: [] }), button], { selectedPage: 1 }, 'button'],
])('at first tabs show %s', (_, pages, more, expected) => {
  open(pages, more);
  expect(shown()).toBe(expected);
});

test('hidden pages and their buttons stay hidden, and only the selected one shows', () => {
  open([tab('a'), tab('b', { visible: false })]);
  expect(linkOf('b').style.display).toBe('none');
  update('b', { visible: true });
  // Becoming visible brings back the button only, since "a" is still the selected page.
  expect([linkOf('b').style.display, shown()]).toEqual(['', 'a']);
  update('a', { visible: false });
  // Hiding the selected page does not move the selection on to "b".
  expect(shown()).toBe('');
});

test('the selected page stays the same while others come and go', () => {
  open([tab('a'), tab('b')], { selectedPage: 1 });
  server.send({ obj: 'tabs', id: 'insertBefore', cnt: { child: tab('new'), sib: 'a' } });
  const links = [...nodeOf('tabs').querySelectorAll('ion-tabbar a')].map((link) => link.getAttribute('for'));
  expect([links.join(), shown()]).toEqual(['new,a,b', 'b']);
  server.send({ obj: 'tabs', id: 'removeChild', cnt: { id: 'a' } });
  // The index of "b" goes from 1 to 2 when "new" comes before it, and back to 1 when "a" goes.
  // Only the number is reported, as no other page was opened.
  expect(reports()).toEqual([2, 1]);
  press('new');
  expect([shown(), ...reports()]).toEqual(['new', 0, [1, 0]]);
});

test('when the selected page goes, another one takes its place', () => {
  open([tab('a'), tab('b'), tab('c')], { selectedPage: 1 });
  const removeShown = (): unknown[] => {
    server.send({ obj: 'tabs', id: 'removeChild', cnt: { id: shown() } });
    return [shown(), selected(), ...reports()];
  };
  // With "b" gone, "c" moves up to index 1. The number is the same as before, so nothing is
  // reported.
  expect(removeShown()).toEqual(['c', 'c']);
  // Now the last page goes, the selection falls back to "a", and its new index 0 is told.
  expect(removeShown()).toEqual(['a', 'a', 0]);
});

test('the selected page may come later than the tabs', () => {
  open([], { selectedPage: 1 });
  // The index 1 has no page until the second one arrives, and the first must not take its place
  // for good.
  for (const id of ['a', 'b']) server.send({ obj: 'tabs', id: 'insertBefore', cnt: { child: tab(id) } });
  expect(shown()).toBe('b');
});

// Each row gives platform, page, tabs, and the expected classes of button and icon. The outline
// suffix appears on ios because "b" is not selected, and an empty badge adds no class.
test.each([
  ['md', { icon: 'home' }, {}, 'tab-button has-icon has-title disable-hover', 'ion-md-home'],
  ['ios', { icon: 'home' }, {}, 'tab-button has-icon has-title disable-hover', 'ion-ios-home-outline'],
  [
    'md',
    { badge: 3, disabled: true },
    {},
    'tab-button has-icon has-title has-badge tab-disabled disable-hover',
    '',
  ],
  ['md', { badge: '' }, { layout: 'icon-hide' }, 'tab-button has-title-only has-title disable-hover', ''],
  ['md', {}, { layout: 'title-hide' }, 'tab-button has-icon has-icon-only disable-hover', ''],
] as const)('on %s the button of %j with %j has the classes %s', (look, definition, more, classes, icon) => {
  // Has to precede opening, since the button's icon is chosen from the platform when it is
  // written.
  Ion.platform = look;
  open([tab('a'), tab('b', definition)], more);
  const link = linkOf('b');
  expect(link.className).toBe(classes);
  expect(link.querySelector('ion-icon')!.className).toBe(`tab-button-icon ${icon}`);
});
