/*
 * Plays the server's part for one example at a time. Events that the client sends arrive at the
 * proxy, are listed, and are matched with the example's answers, which go back as commands to the
 * main frame. The proxy is set before the app is created, and only then are the styles and the
 * view requested. The address of the page decides on look and example, so the links simply load it
 * again with other parameters.
 */
import type { UiCommand } from '../../shared/wire/ui-command.ts';
import type { PopupAnswer, UiEvent } from '../../shared/wire/ui-event.ts';
import { bsRequirements } from '../../shared/widgets/bs/requirements.ts';
import { mdRequirements } from '../../shared/widgets/md/requirements.ts';
import { ionRequirements } from '../../shared/widgets/requirements.ts';
import { Client } from '../../client/runtime/namespace.ts';
import { setProxy } from '../../client/runtime/start.ts';
import { examples } from './examples/index.ts';

/**
 * Shows widgets without a server side: widgets.html?look=md&show=popups. What they would send is listed at the corner of
 * the page and written to the console.
 */

const query = new URLSearchParams(location.search);
const look = query.get('look') === 'ios' ? 'ios' : 'md';
/**
 * Without a parameter the first example is shown; an unknown name leads to an empty view, with the
 * links still there to choose from.
 */
const shown = query.get('show') ?? Object.keys(examples)[0]!;
const example = examples[shown] ?? { elements: [] };

const tools = document.getElementById('tools')!;

/** Answers the little that a page needs to go on. */
function receive({ obj, id, content }: UiEvent): void {
  console.log(obj ?? 'session', id, content);
  const line = document.createElement('li');
  // JSON.stringify gives undefined for undefined content, hence the second fallback.
  line.textContent = `${obj ?? ''} ${id} ${JSON.stringify(content) ?? ''}`;
  tools.querySelector('ol')!.prepend(line);
  // A click is looked up by its sender alone, as in 'down'; other events need their name too, as
  // in 'list onPullRefresh'.
  const key = id === 'onClick' ? (obj ?? '') : `${obj} ${id}`;
  // A new array, so that the push below doesn't add to the example's own answers.
  const answers: UiCommand[] = [...(example.answers?.[key] ?? [])];
  if (id === 'popupBoxReturn') answers.push({ id: 'closePopup', cnt: (content as PopupAnswer).cbId });
  // The timeout lets the client finish sending before it is answered. The clone keeps the
  // example's commands unchanged, so the same event gets the same answer next time.
  if (answers.length) setTimeout(() => Client.mainFrame.processRequest(structuredClone(answers)));
}

setProxy({ send: (_, events) => (events as UiEvent[]).forEach(receive) });
(Client['createApp'] as () => void)();

const link = (text: string, name: string, value: string): Node[] => {
  const node = document.createElement('a');
  // The computed name comes last and replaces the current value: with look=md, the link to popups
  // gives ?look=md&show=popups.
  const address = new URLSearchParams({ look, show: shown, [name]: value });
  node.href = `?${address}`;
  node.textContent = text;
  return [node, document.createTextNode(' ')];
};
const looks = ['ios', 'md'].flatMap((value) => link(value, 'look', value));
const names = Object.keys(examples).flatMap((value) => link(value, 'show', value));
tools.querySelector('nav')!.append(...looks, '| ', ...names);

const families = { ion: ionRequirements, bs: bsRequirements, md: mdRequirements };
/**
 * The example's requirements are spread last and win over the family's at the same address. The
 * placeholder in an address then becomes ios or md.
 */
const requirements = Object.fromEntries(
  Object.entries({ ...families[example.family ?? 'ion'], ...example.requirements }).map(([address, file]) => [
    address.replace('$ionPlatform', look),
    file,
  ]),
);
Client.mainFrame.processRequest([
  { id: 'loadStyle', cnt: { req: {} } },
  { id: 'openView', cnt: { id: 'view', type: 'view', req: requirements, elements: example.elements } },
]);
