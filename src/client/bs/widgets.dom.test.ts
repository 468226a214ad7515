/*
 * Widgets are opened through a fake server, changed by the messages a server would send, and
 * pressed through their DOM nodes; the tests then compare markup, classes and the events sent
 * back. The widget modules are imported for their side effects alone, as definitions name their
 * classes by strings such as "BSAlert". Updates build on each other within a test, so the order of
 * the steps matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../test/setup/client.ts';
import type { ElementConfig } from '../../shared/wire/element-config.ts';
import './button.ts';
import './carousel.ts';
import './dropdown.ts';
import './group.ts';
import './input/input.ts';
import './modal.ts';
import './nav.ts';
import './panel.ts';
import './small.ts';
import './text.ts';

let server: FakeServer;
// A new server for each test keeps events and widgets of one test out of the next. The void keeps
// the arrow function from returning the server to the test runner, which would take a returned
// function for a cleanup.
beforeEach(() => void (server = new FakeServer()));

const update = (id: string, cnt: object): void => server.send({ obj: id, id: 'updateElement', cnt });
/**
 * Reading the events also uses them up: after "told onClick" has been read, the next press can be
 * expected to give an empty list. Other events are listed too, such as "alert chgProp".
 */
const clicks = (): unknown[] => server.events().map(({ obj, id }) => `${obj} ${id}`);
const button = (id: string, more: object = {}): ElementConfig => ({ id, c: 'BSButton', ...more });

test('a group that becomes part of a field gets a node around it, in its place, and stays hidden', () => {
  server.open({ id: 'group', c: 'BSGroup', visible: false }, { id: 'next', c: 'Span' });
  update('group', { type: 'input' });
  // The root is fetched after the change of type, since the outer node only comes with it. Its
  // next sibling shows that it took the group's old place, and its display that the hiding moved
  // along.
  const root = elementOf('group').getRootObject();
  expect([root.nextSibling, root.style.display]).toEqual([nodeOf('next'), 'none']);
  // The outer node stays when the group is no longer part of a field; only the class inside
  // changes.
  update('group', { visible: true, type: 'list' });
  expect(root.outerHTML).toMatch(/^<div><div [^>]*class="list-group"[^>]*><.div><.div>$/);
});

test('buttons of a group are links or fields, and keep what the user has chosen', () => {
  const events = ['onClick'];
  server.open(
    { id: 'same', c: 'BSGroup', justified: true, children: [button('link', { disabled: true, events })] },
    {
      id: 'days',
      name: 'day',
      c: 'BSGroup',
      type: 'btn-radio',
      children: [button('sat'), button('sun', { events, toggleable: true })],
    },
  );
  // A justified group makes its buttons links, and a link has no disabled state of its own. So the
  // test wants ariaDisabled set and no event sent, although the button listens to clicks.
  nodeOf('link').click();
  expect([nodeOf('link').localName, nodeOf('link').ariaDisabled, clicks()]).toEqual(['a', 'true', []]);
  (nodeOf('sun').lastChild as HTMLInputElement).click(); // as the keyboard does
  // A new text and a new style must not cost the button its input or its state: the input is still
  // the last child and checked, and "active" is still among the classes. Its name "day" comes from
  // the group.
  update('sun', { btnstyle: 'primary', innerText: 'Sunday' });
  expect(nodeOf('sun').className).toBe('btn btn-primary active');
  const { type, name, checked } = nodeOf('sun').lastChild as HTMLInputElement;
  expect([type, name, checked, clicks()]).toEqual(['radio', 'day', true, ['sun onClick']]);
  // One choice excludes the other, also when the server makes it: "sun" loses its mark as "sat"
  // gets one.
  update('sat', { active: true });
  expect([...document.querySelectorAll('.active')]).toEqual([nodeOf('sat')]);
});

// The box around everything listens to clicks, so a click that is not held back would show up as
// "box onClick". Only the plain button, which neither listens nor toggles, may let that happen.
test('what the kit does on a click happens inside widgets that listen to clicks, which pass it over', () => {
  const events = ['onClick'];
  const section = (id: string, type: string): ElementConfig => ({ id, c: 'BSPanelSection', type, events });
  const panel = { id: 'panel', c: 'BSPanel', events, collapsible: true, collapsed: true };
  server.open({
    id: 'box',
    c: 'Container',
    events,
    children: [
      button('told', { events, toggleable: true }),
      button('silent', { toggleable: true }),
      button('plain'),
      { id: 'alert', c: 'BSAlert', dismissible: true, events },
      { ...panel, children: [section('head', 'heading'), section('body', 'body')] },
    ],
  });
  const press = (node: HTMLElement): unknown[] => {
    node.click();
    return clicks();
  };
  const isOn = (id: string): boolean => nodeOf(id).classList.contains('active');
  // Array entries are evaluated from left to right, so the class is read after the press. The same
  // order is relied on in the expectations below.
  expect([press(nodeOf('told')), isOn('told')]).toEqual([['told onClick'], true]);
  expect([press(nodeOf('silent')), isOn('silent')]).toEqual([[], true]);
  expect(press(nodeOf('plain'))).toEqual(['box onClick']);
  // The style object is live: though taken before the press, it shows "none" afterwards. The cross
  // reports the change of visibility, but no click on the message.
  const { lastChild: cross, style } = nodeOf('alert');
  expect([press(cross as HTMLElement), style.display]).toEqual([['alert chgProp'], 'none']);
  // The panel starts collapsed, so a heading without the class "collapsed" means that the press
  // has unfolded it. Only the heading reports the click, not the panel or the box.
  expect([press(nodeOf('head')), nodeOf('head').className]).toEqual([['head onClick'], 'panel-heading']);
  update('told', { toggleable: false });
  expect(nodeOf('told').dataset['toggle']).toBeUndefined();
});

test('a button beside a menu opens it, or a part of its own does', async () => {
  const menu = { id: 'menu', c: 'BSDDMenu' };
  server.open({ id: 'addon', c: 'BSAddon', children: [button('it', { innerText: 'Sort' }), menu] });
  update('it', { innerText: 'By name' });
  expect(nodeOf('it').innerHTML).toBe('By name<span class="caret"></span>');
  expect(nodeOf('it').className).toBe('btn btn-default dropdown-toggle');
  update('it', { split: true, btnstyle: 'info' });
  // The separate part does not appear at once. Until it does, the menu is still the next sibling
  // of the button, which is what the wait looks for.
  await vi.waitFor(() => expect(nodeOf('it').nextSibling).not.toBe(nodeOf('menu')));
  // The part is a node of its own beside the button, so it has to be hidden with it. The caret and
  // the toggle attribute have moved to it, and removing the button must take it away too.
  update('it', { visible: false });
  const part = nodeOf('it').nextSibling as HTMLElement;
  expect(part.outerHTML).toBe(
    '<button type="button" data-toggle="dropdown" class="btn btn-info dropdown-toggle" style="display: none;"><span class="caret"></span></button>',
  );
  expect([nodeOf('it').dataset['toggle'], nodeOf('it').innerHTML]).toEqual([undefined, 'By name']);
  server.send({ obj: 'addon', id: 'removeChild', cnt: { id: 'it' } });
  expect([...nodeOf('addon').children]).toEqual([nodeOf('menu')]);
});

test('an entry of a menu becomes a heading or a line, and an entry again', () => {
  server.open({ id: 'it', c: 'BSDDMenuItem', innerText: 'Rides' });
  // The attributes of the link are cut out, so that only the structure is compared.
  const shown = (): string =>
    elementOf('it')
      .getRootObject()
      .innerHTML.replace(/<a [^>]*>/, '<a>');
  // The steps add up: the text "Events" is set while the entry is a heading, and has to be there
  // still when the empty type turns it into a link again.
  const texts = [
    { type: 'header' },
    { innerText: 'Events' },
    { type: '' },
    { type: 'divider', innerText: '' },
  ];
  expect(
    texts.map((cnt) => {
      update('it', cnt);
      return shown();
    }),
  ).toEqual(['Rides', 'Events', '<a>Events</a>', '']);
});

test('what belongs to a button stays after its text and the widgets in it', () => {
  const more = { innerHTML: '<b>Sort</b>', children: [{ id: 'icon', c: 'BSIcon' }] };
  server.open(
    { id: 'addon', c: 'BSAddon', children: [button('menu', more), { id: 'items', c: 'BSDDMenu' }] },
    { id: 'days', c: 'BSGroup', type: 'btn-radio', children: [button('sun')] },
  );
  const parts = (id: string): string[] => [...nodeOf(id).children].map((node) => node.localName);
  // The bold text comes first, then the icon's span, and last the span of the caret, although the
  // icon is a child widget added to a button that already has a text.
  expect([parts('menu'), nodeOf('menu').lastElementChild!.className]).toEqual([
    ['b', 'span', 'span'],
    'caret',
  ]);
  update('sun', { innerHTML: '<i>Sunday</i>' });
  // This group was given no name, so its inputs go by its id, "days". The new markup stands before
  // the input instead of replacing it.
  expect([parts('sun'), nodeOf('sun').querySelector('input')!.name]).toEqual([['i', 'input'], 'days']);
});

test('the cross of a modal stands in its header, whatever the header says', () => {
  const header = (id: string): ElementConfig => ({
    id,
    c: 'BSGroup',
    type: 'modalheader',
    innerText: 'Ride',
  });
  // The modal asks for a cross before it has any header. The one inserted later must get it, and
  // keep it in front when its text is replaced.
  server.open({ id: 'modal', c: 'BSModal', closeButton: true });
  server.send({ obj: 'modal', id: 'insertBefore', cnt: { child: header('head') } });
  update('head', { innerText: 'Sunday' });
  expect(nodeOf('head').textContent).toBe('×Sunday');
  update('modal', { closeButton: false });
  expect(nodeOf('head').textContent).toBe('Sunday');
});

test('a text changes its kind and keeps the rest', () => {
  server.open({ id: 'it', c: 'BSText', innerText: 'Rides', txtStyle: 'lead' });
  update('it', { tag: 'h2' });
  // Looking the node up by its tag and by its id must lead to the same markup, so the new node has
  // taken over the id, the class and the text.
  expect(document.querySelector('h2')!.outerHTML).toBe(nodeOf('it').outerHTML);
  expect([nodeOf('it').id, nodeOf('it').className, nodeOf('it').innerText]).toEqual(['it', 'lead', 'Rides']);
});

test('a closed message comes back when the server side shows it again', () => {
  server.open({ id: 'it', c: 'BSAlert', dismissible: true, innerText: 'Saved' });
  // The new text wipes out the content, so the cross is looked up only after it.
  update('it', { innerText: 'Saved again' });
  const cross = nodeOf('it').lastChild as HTMLElement;
  cross.click();
  // An update that says nothing of visibility must leave a closed message closed; the explicit
  // true after it brings the message back.
  update('it', { style: 'color: red' });
  expect(nodeOf('it').style.display).toBe('none');
  update('it', { visible: true });
  expect(nodeOf('it').style.display).toBe('');
  cross.click();
  update('it', { visible: false });
  update('it', { visible: true, dismissible: false });
  expect([nodeOf('it').style.display, nodeOf('it').innerHTML]).toEqual(['', 'Saved again']);
});

test('a message that the keyboard presses is no button around its cross', async () => {
  server.open({ id: 'it', c: 'BSAlert', events: ['onClick'] });
  const { role } = nodeOf('it');
  update('it', { dismissible: true });
  // The inner nodes are rearranged after the update has returned, so the test lets pending promise
  // callbacks run first. Then the press area and the cross stand side by side, and the role has
  // left the outer node.
  await Promise.resolve();
  const [press, cross] = nodeOf('it').children;
  expect([role, nodeOf('it').role || null, press!.className, cross!.className]).toEqual([
    'button',
    null,
    'press',
    'close',
  ]);
  update('it', { dismissible: false });
  await Promise.resolve();
  expect([nodeOf('it').role, nodeOf('it').innerHTML]).toEqual(['button', '']);
});

test('a step leads where it was told while it was no link, and never to a script', () => {
  const step = { id: 'it', c: 'BSNavLink', active: true };
  server.open({ id: 'steps', c: 'BSNav', type: 'bc', children: [step] });
  update('it', { href: 'https://club.example/' });
  // The address was set while the step was active and had no link to put it on. It must appear
  // once the step is no longer active, and a script address is replaced by one that does nothing.
  const addresses = [{ active: false }, { href: 'javascript:alert(1)' }].map((cnt) => {
    update('it', cnt);
    return nodeOf('it').getAttribute('href');
  });
  expect(addresses).toEqual(['https://club.example/', 'javascript:void(0)']);
});

test('a bar shows its value', () => {
  server.open({ id: 'it', c: 'BSProgress', value: 40, type: 'danger', striped: true });
  const bar = '<div class="progress-bar progress-bar-danger progress-bar-striped" style="width: 40%;">';
  // There is no label, so the number is there for screen readers only, and the empty minimum width
  // leaves no trace in the style attribute.
  expect(nodeOf('it').innerHTML).toBe(`${bar}<span class="sr-only">40%</span></div>`);
});

test('of the panels in a group one is open, until they fold no more', () => {
  vi.useFakeTimers();
  const panel = (id: string, more: object): ElementConfig => ({
    id,
    c: 'BSPanel',
    collapsible: true,
    ...more,
    children: [
      { id: `${id}-head`, c: 'BSPanelSection', type: 'heading' },
      { id: `${id}-body`, c: 'BSPanelSection', type: 'body' },
    ],
  });
  server.open({
    id: 'all',
    c: 'BSGroup',
    type: 'panel',
    children: [panel('1', {}), panel('2', { collapsed: true })],
  });
  // Folding takes time, so the fake clock is moved on by a second before the open panels are read.
  // Without that, a panel in the middle of folding would be compared.
  const open = (): string[] => {
    vi.advanceTimersByTime(1000);
    return [...document.querySelectorAll('.collapse.in')].map(({ id }) => id);
  };
  expect([open(), nodeOf('2-head').className]).toEqual([['pc_1'], 'panel-heading collapsed']);
  nodeOf('2-head').click();
  expect([open(), nodeOf('2-head').className]).toEqual([['pc_2'], 'panel-heading']);
  update('1', { collapsed: false });
  expect(open()).toEqual(['pc_1']);
  update('1', { collapsed: true });
  update('1', { collapsed: false }); // while it still folds
  expect(open()).toEqual(['pc_1']);
  // A class name from the server joins the kit's own and must not remove "collapsed", which tells
  // the state of the panel.
  update('2-head', { className: 'mine' });
  expect(nodeOf('2-head').className).toBe('panel-heading mine collapsed');
  // Folding is switched off and on again before the key is pressed. One Enter must then close the
  // open panel, so the handlers have to work once after the switch, not twice.
  for (const collapsible of [false, true]) update('1', { collapsible });
  nodeOf('1-head').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  expect([open(), nodeOf('1-head').getAttribute('aria-expanded')]).toEqual([[], 'false']);
  update('2', { collapsible: false });
  expect([nodeOf('2-body').parentElement!.className, Object.keys(nodeOf('2-head').dataset)]).toEqual([
    '',
    [],
  ]);
  vi.useRealTimers();
});

test('while a screen is designed, dialogs stand in it, and what names a node finds it', () => {
  server.open(
    {
      id: 'all',
      c: 'BSGroup',
      type: 'panel',
      children: [
        {
          id: '5c',
          c: 'BSPanel',
          collapsible: true,
          children: [
            { id: 'head', c: 'BSPanelSection', type: 'heading' },
            { id: 'body', c: 'BSPanelSection', type: 'body' },
          ],
        },
      ],
    },
    { id: 'modal', c: 'BSModal', visible: true },
    { id: 'slides', c: 'BSCarousel', controls: true },
    { id: 'name', c: 'BSInput', label: 'Name' },
  );
  // The data attributes hold selectors, so they are followed with querySelector instead of being
  // compared as text. A selector that is not valid would throw here.
  const named = (): string[] =>
    ['target', 'parent'].map((name) => document.querySelector(nodeOf('head').dataset[name]!)!.id);
  const linked = (): unknown[] => [
    document.querySelector(document.querySelector('[data-slide]')!.getAttribute('href')!),
    document.getElementById(document.querySelector('label')!.htmlFor),
  ];
  const modal = elementOf('modal').getRootObject();
  expect(linked()).toEqual([nodeOf('slides'), nodeOf('name')]);
  expect([named(), modal.id]).toEqual([['pc_5c', 'all'], 'modal']);
  // The frame has to be in editing mode before the widgets are told to change their ids.
  // Afterwards the references must lead to the same nodes under their new ids, and the visible
  // modal stands in the page as a block.
  server.frame.isEditing = () => true;
  for (const id of ['5c', 'all', 'modal', 'slides', 'name']) elementOf(id).onPageId!(true);
  expect([named(), linked()]).toEqual([
    ['NWM=', 'YWxs'],
    [nodeOf('slides'), nodeOf('name')],
  ]);
  expect([modal.id, modal.className, modal.style.display]).toEqual(['bW9kYWw=', 'modal', 'block']);
});
