import { cleanMarkup } from '../../web/clean-markup.ts';
import { ac, rc } from '../page/classes.ts';
import { t } from '../page/texts.ts';
import { state } from '../state.ts';
import type { AppDef } from './app.ts';
import { canStart } from './run.ts';

/** The box of an app on the launcher's page of apps. A tap starts the app, a swipe to the left uncovers the delete button. */

interface Box {
  root: HTMLElement;
  content: HTMLElement;
  icon: HTMLImageElement;
  main: HTMLElement;
  data: HTMLElement;
  version: HTMLElement;
  name: HTMLElement;
  status: HTMLElement;
}
const boxes = new WeakMap<AppDef, Box>();

/** How far a swipe has to go. */
const reach = 60;

function make(kind: string, className: string, ...children: Node[]): HTMLElement {
  const node = document.createElement(kind);
  node.className = className;
  node.append(...children);
  return node;
}

function build(app: AppDef, onDelete: (name: string) => void): Box {
  const [data, version] = [make('div', 'appbox-data'), make('div', 'appbox-version')];
  const [name, status] = [make('h1', ''), make('h3', '')];
  const main = make('div', 'appbox-main', data, version, name, status);
  const content = make('div', 'appbox-content', main);
  const button = make('button', 'btn btn-appbox icon-delete');
  button.setAttribute('aria-label', t('btn-delete') ?? 'delete');
  button.addEventListener('click', () => onDelete(app.name));
  const root = make('div', 'appbox', content, make('div', 'appbox-actions', button));
  root.id = `apps-${app.name}`;
  root.style.order = String(app.record.order);
  wire(app, root, content);
  document.getElementById('apps-list')?.append(root);
  return {
    root,
    content,
    icon: make('img', 'appbox-icon') as HTMLImageElement,
    main,
    data,
    version,
    name,
    status,
  };
}

function wire(app: AppDef, root: HTMLElement, content: HTMLElement): void {
  /** Where the touch began that has not become a swipe. */
  let start: number | undefined;
  const placeOf = (event: Event): number =>
    ((event as TouchEvent).touches?.[0] ?? (event as MouseEvent)).screenX;
  const swipe = (isAside: boolean): void => {
    root.classList.toggle('swiped', isAside);
    start = undefined;
  };
  for (const type of ['touchstart', 'mousedown']) {
    content.addEventListener(type, (event) => (start = placeOf(event)), { passive: true });
  }
  for (const type of ['touchmove', 'mousemove']) {
    content.addEventListener(
      type,
      (event) => {
        if (start !== undefined && start - placeOf(event) > reach && app.record.removable) swipe(true);
      },
      { passive: true },
    );
  }
  content.addEventListener('click', () => {
    if (start === undefined) return;
    start = undefined;
    if (root.classList.contains('swiped')) swipe(false);
    else if (canStart(app)) app.start();
  });
}

function statusOf({ installing, record }: AppDef): string {
  if (installing.at === 'failed') return `${t('status-error') ?? ''}${installing.error}`;
  if (record.online) return state.isOffline ? (t('status-offline') ?? '') : '';
  return record.installed ? '' : (t('status-install') ?? '');
}

/** Shows the app as it is now. What servers say of it is markup of strangers, beside all of the phone's plugins. */
export function updateBox(app: AppDef, onDelete: (name: string) => void): void {
  const { record, installing } = app;
  let box = boxes.get(app);
  if (!record.visible) {
    box?.root.remove();
    boxes.delete(app);
    return;
  }
  if (!box) boxes.set(app, (box = build(app, onDelete)));
  if (record.icon) {
    box.icon.src = record.icon;
    box.content.prepend(box.icon);
  } else box.icon.remove();
  const status = statusOf(app);
  box.status.textContent = status;
  box.status.hidden = !status;
  box.status.classList.toggle('status-error', installing.at === 'failed');
  box.content.classList.toggle('appbox-disabled', !canStart(app));
  box.root.classList.toggle('appbox-loading', app.isLoading());
  box.data.replaceChildren(cleanMarkup(record.header));
  box.version.replaceChildren(cleanMarkup(record.version));
  box.version.toggleAttribute('beta', record.beta);
  box.name.replaceChildren(cleanMarkup(record.title));
}

export function removeBox(app: AppDef): void {
  boxes.get(app)?.root.remove();
  boxes.delete(app);
}

/** Shows the apps whose names hold the text; without any app, a message in place of the list. */
export function filterBoxes(apps: Iterable<AppDef>, text: string): void {
  let passed = 0;
  for (const app of apps) {
    const passes = app.name.toUpperCase().includes(text.toUpperCase());
    if (passes) passed++;
    const box = boxes.get(app);
    if (box) box.root.hidden = !passes;
  }
  const isEmpty = !passed && !text;
  (isEmpty ? rc : ac)('apps-message', 'hidden');
  for (const id of ['apps-search', 'apps-list']) (isEmpty ? ac : rc)(id, 'hidden');
}
