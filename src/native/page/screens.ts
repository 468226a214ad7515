/** The launcher's pages: one document, whose parts are shown and hidden by classes. */

interface Look {
  /** The parts that are not hidden, among those that some page hides. */
  shows: readonly string[];
  form?: string;
  /** The button that opens the form, and submits it. */
  selected?: string;
  mode?: 'form-mode' | 'closed-mode';
}

const title = 'splash-title-main';
export const pages = {
  main: { shows: [title, 'btn-login-cont', 'btn-signup-cont', 'btn-connect-cont'] },
  login: { shows: [title, 'btn-login-cont'], form: 'form-login', selected: 'btn-login', mode: 'form-mode' },
  getpwd: { shows: [title, 'btn-recover-cont'], form: 'form-recoverpassword', mode: 'form-mode' },
  signup: {
    shows: [title, 'btn-signup-cont'],
    form: 'form-signup',
    selected: 'btn-signup',
    mode: 'form-mode',
  },
  connect: {
    shows: [title, 'btn-connect-cont', 'btn-qrcode-cont'],
    form: 'form-connect',
    selected: 'btn-connect',
    mode: 'form-mode',
  },
  connection: { shows: ['splash-title-connect', 'btn-connect-close-cont'] },
  apps: { shows: [title], mode: 'closed-mode' },
} satisfies Record<string, Look>;
export type Page = keyof typeof pages;

const hideable = [...new Set(Object.values(pages).flatMap(({ shows }) => shows))];
const forms = ['form-connect', 'form-login', 'form-signup', 'form-recoverpassword'];
const buttons = ['btn-login', 'btn-signup', 'btn-connect', 'btn-qrcode'];

/** Which element has which class on a page. */
export function classesOf(page: Page, isOffline: boolean): [id: string, name: string, isOn: boolean][] {
  const { shows, form, selected, mode }: Look = pages[page];
  return [
    ...hideable.map((id): [string, string, boolean] => [id, 'hidden', !shows.includes(id)]),
    ...forms.map((id): [string, string, boolean] => [id, 'visible', id === form]),
    ...buttons.map((id): [string, string, boolean] => [id, 'btn-selected', id === selected]),
    ['offline-bar', 'visible', isOffline && page !== 'apps'],
    ['container-main', 'form-mode', mode === 'form-mode'],
    ['container-main', 'closed-mode', mode === 'closed-mode'],
  ];
}
