import type { EditMessage, EditProxy } from '../../client/editor/messages.ts';
import { elementId } from '../../client/runtime/page-ids.ts';
import type { UiEvent } from '../../shared/wire/ui-event.ts';
import type { AppClient, Channel } from '../host/app-frame.ts';
import { recordTest } from './record.ts';
import { Replay, type Failure } from './replay.ts';

/**
 * Stands in for the design environment: it opens the app in a frame, switches the view editor's modes, selects what is
 * pressed, and lists each message of the editor, the newest first.
 */

/** The page of the app. Its own window has other classes than this one. */
type AppWindow = Window & typeof globalThis & { Client: AppClient & { mainFrame: any; proxy?: Channel } };

const frame = document.querySelector<HTMLIFrameElement>('#app')!;
const list = document.querySelector('#messages')!;
const readOnly = document.querySelector<HTMLInputElement>('#read-only')!;
const modes = [...document.querySelectorAll<HTMLButtonElement>('[data-mode]')];
let mode = 'run';

const app = (): AppWindow => frame.contentWindow as AppWindow;

// ---- What the editor tells ----

/** Live nodes and events are told by what they are. */
const shown = (_: string, value: unknown): unknown => {
  if (value instanceof app().Element) return `<${value.localName}${value.id && ` id=${value.id}`}>`;
  return value instanceof app().Event ? value.type : value;
};

/** Moves of the pointer share a line. */
function note(message: object): void {
  const text = JSON.stringify(message, shown);
  const isMove = (line: string | null | undefined): boolean => line?.includes('"c":"mouseMove"') ?? false;
  if (isMove(text) && isMove(list.firstChild?.textContent)) list.firstChild!.remove();
  const line = document.createElement('li');
  line.textContent = text;
  list.prepend(line);
  while (list.children.length > 500) list.lastChild!.remove();
}

/** The editor learns from such a node that an element is selected. */
const selection = 'hlo-';

function clearSelection(): void {
  app().Client.mainFrame.clearHilight();
  for (const node of app().document.querySelectorAll(`[id^="${selection}"]`)) node.remove();
}
function select(id: string): void {
  const element = app().Client.eleMap[id];
  if (!element?.hilightObj) return;
  element.hilightObj(true);
  const node = Object.assign(app().document.createElement('i'), { id: selection + id, hidden: true });
  app().document.body.append(node);
}

/** With Control, something is selected beside what is selected already. */
function obey(message: EditMessage): void {
  if (mode !== 'edit') return;
  const isPress = message.c === 'mouseDown' && 'id' in message;
  if (message.c === 'viewSelect' || message.c === 'deselect' || (isPress && !message.ctr)) clearSelection();
  if (isPress) select(elementId(message.id));
}

const proxy: EditProxy = {
  appCmd(messages) {
    for (const message of messages) {
      note(message);
      obey(message);
    }
  },
  isObjectDraggable: (kind) => (kind === 1 ? 'copy' : 'move'),
  onOpenView: () => note({ opened: 'view' }),
};

// ---- Modes ----

/** The app's page comes without the editor. */
async function loadEditor(): Promise<void> {
  const { document: page } = app();
  if (page.querySelector('#editor')) return;
  const address = 'objects/editor/editor';
  const sheet = Object.assign(page.createElement('link'), { rel: 'stylesheet', href: `${address}.css` });
  const script = Object.assign(page.createElement('script'), { id: 'editor', src: `${address}.js` });
  const loaded = new Promise((done, fail) => Object.assign(script, { onload: done, onerror: fail }));
  page.head.append(sheet, script);
  await loaded;
}

/** The app's way to its session. */
let line: Channel | undefined;

/** While a screen is designed, a press on a button must not do what the button is for. */
const silent: Channel = {
  send(sender, events: UiEvent[]) {
    const others = events.filter(({ obj }) => !obj);
    if (others.length) line?.send(sender, others);
  },
};

async function change(to: string): Promise<void> {
  await loadEditor();
  const { Client } = app();
  clearSelection();
  mode = to;
  if (mode === 'plan') Client.mainFrame.setPlanMode(true, proxy, readOnly.checked);
  else Client.mainFrame.setEditMode(mode === 'edit', proxy, readOnly.checked);
  if (mode !== 'run' && Client.proxy !== silent) {
    line = Client.proxy;
    Client.setProxy(silent);
  } else if (mode === 'run' && Client.proxy === silent) Client.setProxy(line!);
  for (const button of modes) button.ariaPressed = String(button.dataset['mode'] === mode);
}

for (const button of modes) button.addEventListener('click', () => void change(button.dataset['mode']!));
readOnly.addEventListener('change', () => void change(mode));

// ---- Tests ----

const results = document.querySelector<HTMLElement>('#replay')!;
const title = results.querySelector('h1')!;
const failures = results.querySelector('ol')!;

const textOf = ({ where, what, values, stack = '' }: Failure): string => {
  const found =
    values && `: ${JSON.stringify(values.expected)} expected, ${JSON.stringify(values.found)} found`;
  const places = stack.split('\n').filter((line) => /^\s*at /.test(line));
  return [where, what + (found ?? ''), ...places.slice(0, 3)].join('\n');
};

const tests: Record<string, () => unknown> = {
  record: recordTest,
  replay: () =>
    new Replay({
      begins(description) {
        results.hidden = false;
        title.textContent = ['Replay', description].filter(Boolean).join(': ');
        failures.replaceChildren();
      },
      fails: (failure) =>
        failures.append(Object.assign(document.createElement('li'), { textContent: textOf(failure) })),
      ends: (errors) => title.append(` – ${errors} ${errors === 1 ? 'error' : 'errors'}`),
    }),
};
for (const button of document.querySelectorAll<HTMLElement>('[data-test]'))
  button.addEventListener('click', () => tests[button.dataset['test']!]!());

// ---- What comes from outside the app's frame ----

const editor = (): any => app().Client.eleMap['editm'];
const tool = document.querySelector<HTMLElement>('#tool')!;
tool.addEventListener('dragstart', ({ dataTransfer }) => {
  dataTransfer!.setData(mode === 'plan' ? 'rootwidgetdrag' : 'tooldrop', 'button');
  if (mode === 'plan') setTimeout(() => editor().startMainPlanDrag({ showMainDropTarget: true }), 15);
});
tool.addEventListener('dragend', () => editor()?.endPlanDrag());
addEventListener('mouseup', () => editor()?.onMouseUp());

frame.src = new URL('../', location.href).href;
