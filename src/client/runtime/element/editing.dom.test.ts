/*
 * Checks what updates do to an element while the view is being edited: its children survive a new
 * text, a box without visible content is marked, and its highlight and drop targets are made anew.
 * The work that updates put off is reached by advancing a fake clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../../test/setup/client.ts';

let server: FakeServer;

beforeEach(() => {
  vi.useFakeTimers();
  server = new FakeServer();
  // Hidden, so that the box counts as empty although it has a child.
  const child = { id: 'child', class: 'Element', visible: false };
  server.open({ id: 'box', class: 'Element', children: [child] });
  server.frame.isEditing = () => true;
});
afterEach(() => void vi.useRealTimers());

const update = (cnt: object): void => server.send({ obj: 'box', id: 'updateElement', cnt });

test('a text does not wipe out what is being designed, and an empty box can be found', () => {
  update({ innerText: 'Title' });
  expect(nodeOf('box').innerHTML).toMatch(/^Title<div id="child"/);
  update({ innerText: '' });
  vi.advanceTimersByTime(50);
  expect(nodeOf('box').className).toBe('emptycontainer');
  server.send({ obj: 'child', id: 'updateElement', cnt: { visible: true } });
  // Any update takes the mark away first; as the child is now visible, the later check does not
  // set it again.
  update({ title: 'x' });
  vi.advanceTimersByTime(50);
  expect(nodeOf('box').className).toBe('');
});

test('a highlighted element stays so through its updates', () => {
  const box = elementOf('box');
  box.hilightObj = vi.fn();
  box.createDropTargets = vi.fn();
  // The highlight is renewed only if a node with this id is in the page.
  document.body.append(Object.assign(document.createElement('i'), { id: 'hlo-box' }));
  update({ wlvl: 1, pldrga: '{"top":true}', hwat: 1 });
  expect(nodeOf('box').matches('[data-widget="1"][data-widget-action=""]')).toBe(true);
  expect(box.acceptedDropTargets).toEqual({ top: true });
  // Enough for the highlight, which waits for the next timer, and for the drop targets at 15 ms,
  // but not for the check for emptiness at 50 ms.
  vi.advanceTimersByTime(15);
  expect([box.hilightObj, box.createDropTargets].map((made) => vi.mocked(made).mock.calls)).toEqual([
    [[true]],
    [[]],
  ]);
});
