/*
 * Opens widgets through a fake server and checks the classes, child nodes, attributes and focus
 * they end up with in the document. Before a test runs, a new server and the platform 'md' are
 * set, so nothing carries over from the test before. The widget modules are imported for their
 * side effect: they publish the classes that the configs name as strings.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ElementConfig } from '../../shared/wire/element-config.ts';
import { FakeServer, nodeOf } from '../../../test/setup/client.ts';
import './button.ts';
import './buttons.ts';
import './card.ts';
import { Ion } from './platform.ts';
import './simple/text.ts';

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer();
  Ion.platform = 'md';
});

const update = (obj: string, cnt: object): void => server.send({ obj, id: 'updateElement', cnt });
/**
 * The default id 'a' is what classes() and parts() look up; more is spread last and could replace
 * it.
 */
const button = (more: object): ElementConfig => ({ id: 'a', class: 'IonButton', ...more });
const classes = (): string => nodeOf('a').className;
/** The parts of the button, icons by their classes. */
const parts = (): string[] =>
  [...nodeOf('a').querySelector('.button-inner')!.childNodes].map((node) =>
    node instanceof HTMLElement ? node.className : node.textContent!,
  );

// A row holds the definition, the classes after 'disable-hover' and the inner nodes. Whole strings
// are compared, so the order of the classes counts too. An icon without a label still has the
// empty text node beside it, hence ['ion-md-add', '']; with iconPosition 'only' the text node is
// left out.
test.each([
  [
    { label: 'Go', color: 'primary', round: true, block: true },
    'button button-primary button-round button-block',
    ['Go'],
  ],
  [
    { label: 'Go', color: 'danger', clear: true, outline: true, className: 'own' },
    'button button-clear-outline-danger button-outline button-clear own',
    ['Go'],
  ],
  [{ icon: 'add' }, 'button button-default button-icon-only', ['ion-md-add', '']],
  [
    { icon: 'add', label: 'Add', iconPosition: 'right' },
    'button button-default button-icon-right',
    ['Add', 'ion-md-add'],
  ],
  [
    { icon: 'add', label: 'Add', iconPosition: 'only' },
    'button button-default button-icon-only',
    ['ion-md-add'],
  ],
  [
    { icon: 'ios-add', label: 'Add', fab: 'bottom', fabAlignment: 'right', size: 'large' },
    'button button-default button-large button-fab button-fab-bottom button-fab-right button-icon-left',
    ['ion-ios-add', 'Add'],
  ],
])('the looks of a button with %j', (definition, expected, inner) => {
  server.open(button(definition));
  expect([classes(), parts()]).toEqual([`disable-hover ${expected}`, inner]);
});

test('a label that comes or goes changes the place of the icon', () => {
  server.open(button({ icon: 'add' }));
  update('a', { label: 'Add' });
  // Without a className of its own the button has its icon class last, so the last word shows the
  // place.
  expect([classes().split(' ').at(-1), parts()]).toEqual(['button-icon-left', ['ion-md-add', 'Add']]);
  update('a', { label: '', icon: '' });
  expect([classes(), parts()]).toEqual(['disable-hover button button-default', ['']]);
});

test('the buttons after the title stand at the end of a bar', () => {
  const group = (id: string, ...children: ElementConfig[]): ElementConfig => ({
    id,
    class: 'IonButtons',
    children,
  });
  // Only the second group comes after a title, so only it gets 'end'. Its button takes the 'bar-'
  // classes from its parent.
  server.open(group('first'), { id: 'title', class: 'IonTitle' }, group('last', button({ icon: 'add' })));
  expect(['first', 'last'].map((id) => nodeOf(id).hasAttribute('end'))).toEqual([false, true]);
  expect(classes()).toBe('disable-hover bar-button bar-button-default bar-button-icon-only');
  update('first', { className: 'mine' });
  expect(nodeOf('first').hasAttribute('end')).toBe(false);
  // A position that is no number is a side: it sets 'start', takes 'end' away and stops the search
  // for a side from then on.
  update('first', { position: 'start' });
  expect(nodeOf('first').hasAttribute('start')).toBe(true);
});

test('a button brings the focus to a field within its click', () => {
  vi.useFakeTimers();
  server.open(button({ for: 'field' }), { id: 'field', class: 'Input' });
  // The field is looked up with a delay of 100 ms, so the click listener exists only after the
  // timers have run.
  vi.runAllTimers();
  vi.useRealTimers();
  nodeOf('a').click();
  expect(document.activeElement).toBe(nodeOf('field'));
});

test('a part of a card becomes another', () => {
  server.open({ id: 'part', class: 'IonCardSection', className: 'own', children: [button({})] });
  update('part', { type: 'header' });
  // The tag of an element cannot change, so the part is a new element that has to keep the class
  // and the children.
  expect([nodeOf('part').localName, nodeOf('part').className, nodeOf('part').contains(nodeOf('a'))]).toEqual([
    'ion-card-header',
    'own',
    true,
  ]);
});
