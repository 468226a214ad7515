import { AppMan } from '../apps/manager.ts';
import { fill, isTicked, offer, onTap, valueOf } from '../page/classes.ts';
import { clearErrors, setError, showPage } from '../page/page.ts';
import { closePopups, openPopup } from '../page/popups.ts';
import { setText, t } from '../page/texts.ts';
import { state } from '../state.ts';
import { LumAPI, type LoginData, type FieldFault } from './client.ts';

/** The forms of the console account. The first tap on a form's button opens it, the second submits it. */

/** How long a confirmation is alone on the screen before the page behind it changes. */
const pageDelay = 1000;
const showLater = (page: Parameters<typeof showPage>[0]): void => void setTimeout(showPage, pageDelay, page);

const name = String.raw`[\w-]+`;
const email = new RegExp(
  String.raw`^${name}(\.${name})*@(${name}\.)*\w[\w-]{0,66}\.[a-z]{2,6}(\.[a-z]{2})?$`,
  'i',
);

/** The first check that fails marks its field. */
function passes(...checks: [isFine: boolean, field: string, text: string][]): boolean {
  clearErrors();
  const fault = checks.find(([isFine]) => !isFine);
  if (fault) setError(fault[1], t(fault[2]) ?? '');
  return !fault;
}
const showRefusal = ({ field, text }: FieldFault): void => setError(field, text);

function verifyLogin(): LoginData | undefined {
  const [username, password] = [valueOf('login-username'), valueOf('login-password')];
  const isFine = passes(
    [username !== '', 'login-username', 'err-empty-username'],
    [password !== '', 'login-password', 'err-empty-password'],
  );
  if (!isFine) return undefined;
  fill('connect-username', username);
  return { username, password, keep: isTicked('login-keep') };
}

function verifySignup(): LoginData | undefined {
  const [username, password] = [valueOf('signup-username'), valueOf('signup-password')];
  const address = valueOf('signup-email');
  const isFine = passes(
    [username !== '', 'signup-username', 'err-empty-username'],
    [email.test(address), 'signup-email', 'err-empty-email'],
    [password !== '', 'signup-password', 'err-empty-password'],
    [isTicked('signup-accept'), 'lbl-signup-check', 'err-not-accepted'],
  );
  if (!isFine) return undefined;
  fill('login-username', username);
  fill('login-password', password);
  return { username, password, email: address, keep: true, wait: false };
}

async function logIn(data: LoginData | undefined): Promise<void> {
  const refusal = data && (await LumAPI.tryLogin(data));
  if (refusal) showRefusal(refusal);
  else if (data) loadApps();
}

async function signUp(): Promise<void> {
  const data = verifySignup();
  if (!data) return;
  const refusal = await LumAPI.trySignup(data);
  if (refusal) return showRefusal(refusal);
  const id = 'signup-confirmation-HTML';
  // What somebody has typed is text, also between the tags of the confirmation.
  const typed = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  const text = t(id)
    ?.replaceAll('@username', () => typed(data.username))
    .replaceAll('@email', () => typed(data.email!));
  if (text) {
    setText(document.getElementById(id)!, text);
    openPopup('popup-signup-confirmation');
  }
  setTimeout(() => {
    showPage('login');
    if (state.config.loginAfterSignup) void logIn(data);
  }, pageDelay);
}

async function recover(): Promise<void> {
  const username = valueOf('recover-user');
  if (!passes([username !== '', 'recover-user', 'err-empty-username-mail'])) return;
  const { answer, refusal } = await LumAPI.recoverPassword(username);
  if (refusal?.field) return showRefusal(refusal);
  const message = refusal?.text ?? answer?.['message'];
  if (message) setText(document.getElementById('message-recovery-HTML')!, String(message));
  openPopup('popup-recovery');
  showLater('main');
}

async function showTerms(): Promise<void> {
  const terms = await LumAPI.signTerms();
  if (terms) setText(document.getElementById('terms-text-HTML')!, terms);
  openPopup('popup-terms');
}

async function logOut(): Promise<void> {
  showPage('main');
  await LumAPI.setProfileData();
}

/** Fills the page of apps from the profile, and shows it. */
export function loadApps({ takesList = true, isShown = true } = {}): void {
  if (isShown) showPage('apps');
  const { apps, developerMode } = state.profileData ?? {};
  if (takesList && Array.isArray(apps)) AppMan.changeApps(apps, { reset: true });
  AppMan.filterApps('');
  if (developerMode !== undefined) onDeveloperMode(developerMode);
}
let onDeveloperMode = (_isOn: boolean): void => {};

/** Wires the forms that the configuration turns on. */
export function wireAccount(setDeveloperMode: (isOn: boolean) => void): void {
  onDeveloperMode = setDeveloperMode;
  LumAPI.onApps = () => loadApps({ isShown: false });
  AppMan.onInstalled = () => loadApps({ takesList: false });
  const { lumLogin, lumSignup, lumLogout } = state.config;
  offer('btn-login-cont', lumLogin);
  if (lumLogin) {
    onTap('btn-login', () => (state.page === 'login' ? logIn(verifyLogin()) : showPage('login')));
    onTap('btn-recover-open', () => showPage('getpwd'));
    onTap('btn-recover', recover);
    onTap('recovery-close', closePopups);
  }
  offer('icon-logout', lumLogout);
  onTap('logout-close', closePopups);
  onTap('logout-confirm', () => {
    closePopups();
    return logOut();
  });
  onTap('icon-logout', () => (state.isOffline ? openPopup('popup-confirmlogout') : logOut()));
  onTap('icon-refresh', () => LumAPI.refreshApps(true));

  offer('btn-signup-cont', lumSignup);
  if (!lumSignup) return;
  onTap('btn-signup', () => (state.page === 'signup' ? signUp() : showPage('signup')));
  onTap('termsLink', (event) => {
    event.preventDefault();
    return showTerms();
  });
  onTap('terms-close', closePopups);
  onTap('signup-close', closePopups);
}
