/*
 * Runs basic widgets in a test page against a fake server: a test opens a definition, sends
 * updates or dispatches page events, then compares the resulting nodes and the events that reached
 * the server. Reading server.events() also empties it, so a second reading counts just what came
 * since the first. Where a role changes after an update, the test lets one microtask turn pass
 * before it looks.
 */
import { beforeEach, expect, test } from 'vitest';
import { FakeServer, nodeOf } from '../../../test/setup/client.ts';

let server: FakeServer;

beforeEach(() => {
  server = new FakeServer();
});
const update = (cnt: object): void => server.send({ obj: 'a', id: 'updateElement', cnt });
/**
 * Bubbling lets listeners on an ancestor hear the key too, and cancelable lets a handler prevent
 * the default action.
 */
const press = (node: EventTarget, key: string): boolean =>
  node.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));

test('a button keeps its widgets behind each new text', () => {
  const badge = { id: 'badge', class: 'Span', innerText: '3' };
  server.open({ id: 'a', class: 'Button', innerText: 'One\nline', children: [badge] });
  // The line break adds no character to textContent, so the text reads as Oneline, with the
  // badge's 3 behind it.
  expect(nodeOf('a').textContent).toBe('Oneline3');
  for (const innerText of ['Two', 'Three']) update({ innerText });
  expect(nodeOf('a').innerHTML).toBe('Three<span id="badge">3</span>');
});

test.each([
  ['Button', { tag: 'div' }],
  ['Link', {}],
  ['Span', {}],
  ['Image', {}],
  ['Container', {}],
])('the keyboard presses a %s that is no button of the page', (name, more) => {
  server.open({ id: 'a', class: name, events: ['onClick'], ...more });
  expect([nodeOf('a').tabIndex, nodeOf('a').getAttribute('role')]).toEqual([0, 'button']);
  // The x must send nothing, while Enter and the space key send one onClick each, hence two
  // events.
  press(nodeOf('a'), 'x');
  press(nodeOf('a'), 'Enter');
  press(nodeOf('a'), ' ');
  expect(server.events().map(({ id }) => id)).toEqual(['onClick', 'onClick']);
});

test('a box with a button in it is pressed by another one, and both say what they belong to', () => {
  const children = [
    { id: 'text', class: 'Container', innerHTML: '<h2>A heading that nothing can refer to</h2>' },
    { id: 'title', class: 'Container', tag: 'h5', innerText: 'Night ride' },
    { id: 'join', class: 'Button', innerText: 'Join', events: ['onClick'] },
  ];
  server.open({ id: 'a', class: 'Container', events: ['onClick'], children });
  const buttons = [...nodeOf('a').querySelectorAll('button')];
  // The h2 has no id that aria-labelledby could name, so the h5 with the id title labels both
  // buttons, and Join puts its own id first.
  expect(buttons.map((button) => button.getAttribute('aria-labelledby'))).toEqual(['title', 'join title']);
  for (const button of buttons) button.click();
  expect(server.events().map(({ obj }) => obj)).toEqual(['a', 'join']);
});

test.each([
  ['a button comes into it', 'insertBefore', { child: { id: 'join', c: 'Button' } }],
  ['a link in it gets an address', 'updateElement', { href: 'https://club.example/' }],
])(
  'a box that is pressed as a whole is no button any more, and keeps the focus, when %s',
  async (_, id, cnt) => {
    const children = [{ id: 'link', class: 'Link' }];
    server.open({ id: 'a', class: 'Container', events: ['onClick'], children });
    const { role } = nodeOf('a');
    nodeOf('a').focus();
    server.send({ obj: id === 'insertBefore' ? 'a' : 'link', id, cnt });
    await Promise.resolve();
    expect([role, nodeOf('a').role || null, document.activeElement!.className]).toEqual([
      'button',
      null,
      'press',
    ]);
    // The focused node of class press is the box's first child, so the focus went inside the box
    // and was not lost to the body.
    expect(document.activeElement).toBe(nodeOf('a').firstElementChild);
  },
);

test('a new text keeps the button by which the keyboard presses its box', () => {
  server.open({ id: 'a', class: 'Container', events: ['onClick'], innerHTML: '<input>' });
  update({ innerHTML: 'Sent' });
  // With the optional call a missing button shows up as zero events in the comparison below, not
  // as a thrown error.
  nodeOf('a').querySelector('button')?.click();
  expect([nodeOf('a').innerText, server.events().length]).toEqual(['Sent', 1]);
});

test('a key presses its button, unless that is hidden or disabled', () => {
  server.open({ id: 'a', class: 'Button', cmdKey: 'f2', events: ['onClick'] });
  const pressed = (): number => {
    document
      .getElementById('app-ui')!
      .dispatchEvent(Object.assign(new KeyboardEvent('keydown', { bubbles: true }), { keyCode: 113 }));
    return server.events().length;
  };
  expect(pressed()).toBe(1);
  update({ enabled: false });
  expect(pressed()).toBe(0);
  // Enabled again, so that being hidden is the one reason left for the missing click.
  update({ enabled: true, visible: false });
  expect(pressed()).toBe(0);
});

test('a link is a button while it has no address', async () => {
  server.open({ id: 'a', class: 'Link', events: ['onClick'] });
  for (const [href, role] of [
    ['https://club.example/', null],
    [null, 'button'],
  ]) {
    update({ href });
    await Promise.resolve();
    expect(nodeOf('a').getAttribute('role')).toBe(role);
  }
});

test('a link never runs what somebody has written', () => {
  server.open({ id: 'a', class: 'Link', href: 'https://club.example/' });
  // Browsers drop leading spaces and line breaks inside an address, so this still counts as a
  // script address. The earlier href must go as well.
  update({ href: ' java\nscript:alert(1)' });
  expect(nodeOf('a').hasAttribute('href')).toBe(false);
  expect(server.events()).toMatchObject([{ id: 'onUpdateElementError', content: { id: 'a' } }]);
});

test('a picture of symbols shows one at a time', () => {
  server.open({ id: 'a', class: 'SVG', src: 'one', className: 'big' });
  update({ src: 'two' });
  // An empty src makes the widget's handler return early, so the symbol stays #two.
  update({ src: '' });
  const [use, ...others] = nodeOf('a').children;
  expect([use!.getAttribute('xlink:href'), others.length, nodeOf('a').getAttribute('class')]).toEqual([
    '#two',
    0,
    'big',
  ]);
});

test('a picture whose text is taken away is an ornament again, not the name of its file', () => {
  server.open({ id: 'a', class: 'Image', alt: 'The lake' });
  update({ alt: null });
  expect(nodeOf('a').getAttribute('alt')).toBe('');
});

test('entries of the page head come and go', () => {
  const send = (id: string, cnt: object): void => server.send({ obj: 'header-list-ui', id, cnt });
  const head = (): string => document.head.innerHTML;
  document.head.innerHTML = '<meta charset="UTF-8">';
  const entry = { headType: 'meta', name: 'author', content: 'club' };
  send('add', { headType: 'title', value: 'Ritrovo' });
  expect(document.title).toBe('Ritrovo');
  // Taken after the title is set, so the final comparison also shows that removing a title leaves
  // it in place.
  const before = head();
  send('add', entry);
  expect(head()).toBe(`${before}<meta name="author" content="club">`);
  send('remove', { headType: 'title', value: 'Ritrovo' });
  // A meta entry without a name must not take the charset tag along, or the last comparison fails.
  send('remove', { headType: 'meta' });
  send('remove', entry);
  expect(head()).toBe(before);
});
