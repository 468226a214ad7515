/*
 * Checks where SplitView puts its left panel and what it tells the server. The helper turn fakes
 * the size of the app's container, and open builds the widget, which lays itself out at once; a
 * later size takes effect when a test calls onResize. Reading server.events() empties it, so told
 * shows just what is new.
 */
import { beforeEach, expect, test } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../test/setup/client.ts';
import { Client } from '../runtime/namespace.ts';
import type { SplitView } from './split-view.ts';

let server: FakeServer;
beforeEach(() => void (server = new FakeServer()));

/** Gives the app another size; the page here lays nothing out. */
const turn = (size: 'portrait' | 'landscape'): void => {
  const [clientWidth, clientHeight] = size === 'portrait' ? [600, 800] : [800, 600];
  // Configurable, since a test may turn the page twice and a fixed property could not be redefined
  // with another value.
  Object.defineProperties(document.getElementById('app-ui')!, {
    clientWidth: { value: clientWidth, configurable: true },
    clientHeight: { value: clientHeight, configurable: true },
  });
};
const open = (definition: object = {}): SplitView => {
  const children = ['a', 'b', 'c'].map((id) => ({ id, class: 'Span' }));
  const events = ['onOrientationChange', 'onVisibilityChange'];
  server.open({ id: 'split', class: 'SplitView', events, children, ...definition });
  return elementOf('split') as SplitView;
};

/** "beside", "hidden" or "over" the right panel. */
const state = ({ leftPanel, rightPanel }: SplitView): string => {
  if (leftPanel.style.display === 'none') return 'hidden';
  // Laying the panel over the right one leaves the right margin as it was, empty after hiding, so
  // it differs from the panel's width.
  return rightPanel.style.marginLeft === leftPanel.style.width ? 'beside' : 'over';
};

// Auto in portrait shows the panel at first, hides it on resize, lays it over on request and hides
// it on a press. An unknown value also hides it, but does not count as short of room, so a request
// puts it beside and a press leaves it there.
test.each([
  ['auto', 'landscape', ['beside', 'beside', 'beside', 'beside']],
  ['auto', 'portrait', ['beside', 'hidden', 'over', 'hidden']],
  ['never', 'landscape', ['hidden', 'hidden', 'over', 'hidden']],
  ['always', 'portrait', ['beside', 'beside', 'beside', 'beside']],
  ['other', 'landscape', ['hidden', 'hidden', 'beside', 'beside']],
] as const)(
  '%s in %s: first, after a resize, on request, after a press on the right',
  (leftVisibility, size, states) => {
    turn(size);
    const split = open({ leftVisibility });
    const seen = [state(split)];
    split.onResize();
    seen.push(state(split));
    split.showLeftPanel(true);
    seen.push(state(split));
    split.rightPanel.click();
    seen.push(state(split));
    expect(seen).toEqual(states);
  },
);

test.each([
  ['desktop', 'always'],
  ['tablet', 'auto'],
  ['smartphone', 'never'],
])('on a %s the device stands for "%s"', (type, visibility) => {
  turn('landscape');
  Object.assign(Client.mainFrame.device, { type });
  // Without listened events just the property reports come: leftVisibility while the layout works
  // out visibility, then portrait, which changes from unset to false.
  open({ leftVisibility: 'device', events: [] });
  const changes = server.events().map(({ content }) => content);
  expect(changes).toMatchObject([
    { name: 'leftVisibility', value: visibility },
    { name: 'portrait', value: false },
  ]);
});

test('turning the device is told, and the panel only when it comes or goes', () => {
  turn('landscape');
  const split = open();
  const told = (): string[] => server.events().map(({ id }) => id);
  expect(told()).toEqual(['chgProp', 'onOrientationChange', 'onVisibilityChange']);
  turn('portrait');
  split.onResize();
  expect(told()).toEqual(['chgProp', 'onOrientationChange', 'onVisibilityChange']);
  // The size is the same as before, so neither portrait nor visibility differs and nothing is
  // sent.
  split.onResize();
  expect(told()).toEqual([]);
});

test('the first child has the left panel, also when it comes later', () => {
  const split = open();
  const panels = (): string[] =>
    [split.leftPanel, split.rightPanel].map(({ children }) => [...children].map(({ id }) => id).join());
  expect(panels()).toEqual(['a', 'b,c']);
  const child = { id: 'x', class: 'Span' };
  server.send({ obj: 'split', id: 'insertBefore', cnt: { child, sib: 'a' } });
  expect(panels()).toEqual(['x', 'a,b,c']);
  expect(nodeOf('split').className).toBe('splitview-backpanel');
});
