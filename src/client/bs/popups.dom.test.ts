/*
 * Sends popup commands to a frame whose popups are boxes of the kit, acts on the box as a user
 * would and checks what goes back to the server side. The tables cover the texts shown, the ways
 * to leave a box and the kinds that cannot be shown. Each test gets a new server, on whose frame
 * the popups are replaced first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { FakeServer } from '../../../test/setup/client.ts';
import type { UiCommand } from '../../shared/wire/ui-command.ts';
import { replacePopups } from './popups.ts';

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer();
  replacePopups(server.frame);
});

const find = (selector: string): HTMLElement => document.querySelector<HTMLElement>(selector)!;
/**
 * The selector is looked up when the returned function runs, as no box exists yet when the table
 * is built.
 */
const press = (selector: string) => () => find(selector).click();
/**
 * Both events are needed: a box lets the release through only after it has seen the press. It
 * compares key, while the kit goes by the old key code.
 */
const escape = (): void => {
  for (const type of ['keydown', 'keyup'])
    find('.modal').dispatchEvent(new KeyboardEvent(type, { key: 'Escape', keyCode: 27 }));
};
const submit = (): unknown => find('form').dispatchEvent(new Event('submit'));
const ask = (id: string, cnt: object = {}): UiCommand => ({ id, cnt: { ...cnt, cbId: 'a' } });
const popup = (options?: object | null): UiCommand => ask('popup', { options });

const ok = press('.bootbox-accept');
const cancel = press('.bootbox-cancel');
const cross = press('.close');
const buttons = {
  yes: { label: 'Yes' },
  no: { label: '<i>No</i><script>no</script>', className: null },
  '<u>?': {},
};

// In 'T|large|x|<b>?' the first part is the title, the second the size and the last the message;
// 'x' is dropped. A prompt does not split its text, so 'A|<b>' stays whole.
test.each<[string, UiCommand, texts: string[], act: () => unknown, res: unknown]>([
  ['a confirmed question', ask('confirm', { txt: '1 < 2' }), ['1 &lt; 2'], ok, true],
  ['a refused one', ask('confirm', { txt: 'T|large|x|<b>?' }), ['T', '&lt;b&gt;?'], cancel, false],
  ['one without a text, left by Escape', ask('confirm'), [''], escape, false],
  [
    'one that the server side closes',
    ask('confirm', { txt: 'Go?' }),
    ['Go?'],
    () => server.send({ id: 'closePopup' }, { id: 'closePopup', cnt: 'b' }, { id: 'closePopup', cnt: 'a' }),
    false,
  ],
  ['a text', ask('prompt', { txt: 'A|<b>', def: 'Anna' }), ['A|&lt;b&gt;'], submit, 'Anna'],
  ['a text that is not given', ask('prompt'), [''], cancel, undefined],
  ['a popup of no kind', popup({ message: '<b onclick="no">Hi</b>' }), ['<b>Hi</b>'], ok, undefined],
  ['a popup without options', popup(null), [''], ok, undefined],
  ['a dialog', popup({ type: 'dialog', title: '<b>T</b>', buttons }), ['<b>T</b>', ''], press('i'), 'no'],
  [
    'one with a button without a label',
    popup({ type: 'dialog', buttons }),
    [''],
    press('button > span'),
    '<u>?',
  ],
  ['a dialog left by its cross', popup({ type: 'dialog', buttons }), [''], cross, undefined],
  ['a popup that asks', popup({ type: 'prompt', size: null }), [''], submit, ''],
])('%s is answered once', (_, command, texts, act, res) => {
  server.send(command);
  const shown = [...document.querySelectorAll('.modal-title, .bootbox-body:not(:has(form))')];
  // Typed texts are wrapped in a span, which is stripped here to leave the bare content.
  expect(shown.map((node) => node.innerHTML.replace(/<\/?span>/g, ''))).toEqual(texts);
  act();
  // Closing a box reports once more after the answer, so a single event shows that the second
  // report is swallowed.
  expect(server.events()).toEqual([{ id: 'popupBoxReturn', content: { res, cbId: 'a' } }]);
});

// A toast is no kind of the kit and gets an empty answer. An alert with foreign buttons makes the
// kit throw: the answer goes out first, then the error as a second event.
test.each([
  ['of another family', { type: 'toast', message: 'Hi' }, 1],
  ['with buttons that its kind does not have, which is reported,', { type: 'alert', buttons }, 2],
])('a popup %s is answered at once', (_, options, events) => {
  server.send(popup(options));
  const told = server.events();
  expect(told[0]).toEqual({ id: 'popupBoxReturn', content: { cbId: 'a' } });
  expect(told).toHaveLength(events);
});

test('what another family has opened before can still be closed', () => {
  // The stub has to stand before the popups are replaced again, since replacePopups binds the
  // closePopup that it finds.
  const close = (server.frame.closePopup = vi.fn());
  replacePopups(server.frame);
  server.send({ id: 'closePopup', cnt: 'a' });
  expect(close).toHaveBeenCalledWith('a');
});
