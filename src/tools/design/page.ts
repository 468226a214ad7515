import type { EditMessage, EditProxy } from '../../client/editor/messages.ts';
import { TestRunner } from './runner.ts';

/**
 * Stands in for the design environment: it opens the app in a frame, switches the view editor's modes, selects what is
 * pressed, and lists each message of the editor, the newest first.
 */

/** The page of the app. Its own window has other classes than this one. */
type AppWindow = Window & { Client?: { mainFrame?: any; eleMap: Record<string, any> } };

const frame = document.querySelector<HTMLIFrameElement>('#app')!;
const list = document.querySelector('#messages')!;
const readOnly = document.querySelector<HTMLInputElement>('#read-only')!;
const modes = [...document.querySelectorAll<HTMLButtonElement>('[data-mode]')];

const app = (): Required<AppWindow>['Client'] => (frame.contentWindow as AppWindow).Client!;

/** Live nodes and events are told by what they are. */
const shown = (_: string, value: unknown): unknown => {
  if (value instanceof (frame.contentWindow as any).Node) return `<${(value as Element).id}>`;
  return value instanceof (frame.contentWindow as any).Event ? (value as Event).type : value;
};

function note(message: object): void {
  const line = document.createElement('li');
  line.textContent = JSON.stringify(message, shown);
  list.prepend(line);
  while (list.children.length > 500) list.lastChild!.remove();
}

/** Selects what the editor names; with Control beside what is selected already. */
function select(messages: EditMessage[]): void {
  const { eleMap, mainFrame } = app();
  for (const message of messages) {
    if (message.c !== 'mouseDown' || !('id' in message)) continue;
    if (!message.ctr) mainFrame.clearHilight();
    eleMap[message.id.replace(/^dmo_/, '')]?.hilightObj(true);
  }
}

const proxy: EditProxy = {
  appCmd(messages) {
    for (const message of messages) if (message.c !== 'mouseMove') note(message);
    select(messages);
  },
  isObjectDraggable: (kind) => (kind === 1 ? 'copy' : 'move'),
  onOpenView: () => note({ opened: 'view' }),
};

/** The app's page comes without the editor. */
async function loadEditor(): Promise<void> {
  const { document: page } = frame.contentWindow!;
  if (page.querySelector('#editor')) return;
  const sheet = Object.assign(page.createElement('link'), {
    rel: 'stylesheet',
    href: 'objects/editor/editor.css',
  });
  const script = Object.assign(page.createElement('script'), {
    id: 'editor',
    src: 'objects/editor/editor.js',
  });
  const loaded = new Promise((done, fail) => Object.assign(script, { onload: done, onerror: fail }));
  page.head.append(sheet, script);
  await loaded;
}

async function change(mode: string): Promise<void> {
  await loadEditor();
  const { mainFrame } = app();
  if (mode === 'plan') mainFrame.setPlanMode(true, proxy, readOnly.checked);
  else mainFrame.setEditMode(mode === 'edit', proxy, readOnly.checked);
  for (const button of modes) button.ariaPressed = String(button.dataset['mode'] === mode);
}

for (const button of modes) button.addEventListener('click', () => void change(button.dataset['mode']!));
for (const button of document.querySelectorAll<HTMLElement>('[data-test]'))
  button.addEventListener('click', () => new TestRunner(button.dataset['test'] as 'r' | 'sbs'));
document.querySelector('#tool')!.addEventListener('dragstart', (event) => {
  (event as DragEvent).dataTransfer!.setData('tooldrop', 'button');
});
addEventListener('mouseup', () => (app().eleMap['editm'] as { onMouseUp?: () => void })?.onMouseUp?.());
frame.src = new URL('../', location.href).href;
