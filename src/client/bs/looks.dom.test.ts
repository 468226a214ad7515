/*
 * Opens widgets of the Bootstrap family through a fake server and compares the whole class
 * attribute of the node with the one expected. A table pairs a class string with a definition and,
 * where the look depends on them, the widgets around it, which are nested into one screen. The
 * comparison is exact, so the order of the classes counts as much as their presence. A last test
 * updates a widget that is already open and checks that its classes follow.
 */
import { expect, test } from 'vitest';
import { FakeServer, nodeOf } from '../../../test/setup/client.ts';
import './button.ts';
import './dropdown.ts';
import './form.ts';
import './grid.ts';
import './group.ts';
import './nav.ts';
import './panel.ts';
import './small.ts';
import './text.ts';

type Definition = { c: string; [property: string]: unknown };

/** An element inside those around it, the outermost first. */
const within = (id: string, element: Definition, around: Definition[]): Definition & { id: string } => {
  // One outer definition is peeled off in each round until none is left. With the id 'it' and two
  // definitions around, the outermost gets 'it-2', the next 'it-1' and the element itself 'it', so
  // the ids stay distinct. Children that an outer definition brings along are replaced.
  const [outer, ...more] = around;
  if (!outer) return { id, ...element };
  return { id: `${id}-${around.length}`, ...outer, children: [within(id, element, more)] };
};

const group = (type: string, more: object = {}): Definition => ({ c: 'BSGroup', type, ...more });

// The types 'constructor' and 'toString' are names that plain objects inherit: as unknown types
// they have to end in the default classes, where a lookup in an object literal would find a
// function. A row without a third entry puts the element straight on the screen.
test.each<[classes: string, element: Definition, ...around: Definition[]]>([
  ['container', { c: 'BSContainer', type: '' }],
  ['col-md-4 col-sm-offset-2', { c: 'BSCell', md: 0, offsetSm: 2 }],
  ['col-lg-3 col-xs-12 mine', { c: 'BSCell', xs: 12, lg: 3, className: 'mine' }],
  ['btn-group btn-group-sm', group('btn-radio', { height: 'sm' })],
  ['btn-toolbar-vertical', group('tb', { vertical: true })],
  ['btn-group-vertical btn-group-xs', group('', { vertical: true, height: 'xs' })],
  ['btn-group btn-group-justified mine', group('constructor', { justified: true, className: 'mine' })],
  ['input-group-addon mine', { c: 'BSAddon', innerText: 'km', className: 'mine' }],
  ['input-group-btn', { c: 'BSAddon', children: [{ id: 'b', c: 'BSButton' }] }],
  [
    'list-group-item disabled active list-group-item-success',
    { c: 'BSListItem', itemStyle: 'success', active: true, disabled: true },
  ],
  ['media-left', { c: 'BSMediaObject' }],
  ['media-right media-top', { c: 'BSMediaObject', halign: 'right', valign: 'top' }],
  ['list-group-item-heading', { c: 'BSText', tag: 'h4' }, { c: 'BSListItem' }],
  ['list-group-item-text', { c: 'BSText', tag: 'p' }, { c: 'BSListItem' }],
  ['media-heading text-muted', { c: 'BSText', tag: 'h4', txtStyle: 'text-muted' }, group('mediabody')],
  ['', { c: 'BSText' }, group('mediabody')],
  ['btn btn-primary btn-lg btn-block', { c: 'BSButton', btnstyle: 'primary', height: 'lg', block: true }],
  ['glyphicon glyphicon-star', { c: 'BSIcon', icon: 'star' }],
  ['glyphicon glyphicon-star', { c: 'BSIcon', icon: 'glyphicon-star' }],
  ['fa fa-star', { c: 'BSIcon', icon: 'fa fa-star' }],
  ['alert alert-info alert-dismissible', { c: 'BSAlert', dismissible: true }],
  ['progress mine', { c: 'BSProgress', className: 'mine' }],
  ['panel panel-default mine', { c: 'BSPanel', className: 'mine' }],
  ['panel-body', { c: 'BSPanelSection' }],
  ['well well-lg', { c: 'BSWell', height: 'well-lg' }],
  ['nav nav-tabs nav-justified mine', { c: 'BSNav', type: 'tab', justified: true, className: 'mine' }],
  ['pagination', { c: 'BSNav', type: 'pag' }],
  ['nav nav-stacked', { c: 'BSNav', type: 'toString', stacked: true }],
  ['navbar navbar-inverse navbar-fixed-bottom', { c: 'BSNavBar', inverted: true, type: 'fbot' }],
  ['collapse navbar-collapse', { c: 'BSNavSection' }],
  ['btn-group dropup', { c: 'BSDropDown', type: 'du' }],
  ['dropdown-menu dropdown-menu-right', { c: 'BSDDMenu', rightAligned: true }],
  ['form-inline mine', { c: 'BSForm', inline: true, className: 'mine' }],
  ['navbar-form navbar-left', { c: 'BSForm' }, { c: 'BSNavSection' }],
  [
    'btn btn-default navbar-btn navbar-right',
    { c: 'BSButton', className: 'navbar-right' },
    { c: 'BSNavSection' },
  ],
])('%s', (classes, element, ...around) => {
  new FakeServer().open(within('it', element, around));
  expect(nodeOf('it').className).toBe(classes);
});

test('what stands in a bar goes to the side that its classes name, else to the left', () => {
  const server = new FakeServer();
  server.open(within('it', { c: 'BSButton', className: 'navbar-right' }, [{ c: 'BSNavSection' }]));
  // Both rounds update the same button, so the 'navbar-left' of the first has to be gone after the
  // second. Opening with 'navbar-right' makes the first round a real change.
  for (const [className, classes] of [
    ['mine', 'navbar-left mine'],
    ['navbar-right', 'navbar-right'],
  ]) {
    // Only className is sent, so the classes that come from other fields have to survive the
    // update.
    server.send({ obj: 'it', id: 'updateElement', cnt: { className } });
    expect(nodeOf('it').className).toBe(`btn btn-default navbar-btn ${classes}`);
  }
});
