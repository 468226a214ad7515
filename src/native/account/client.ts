import { phone } from '../../web/phone/host.ts';
import { AppMan } from '../apps/manager.ts';
import { setWaitMode } from '../page/popups.ts';
import { t } from '../page/texts.ts';
import { state, type Profile } from '../state.ts';

/** The launcher's side of the console account service, which knows the users of a launcher and their apps. */

export interface LoginData {
  username: string;
  password?: string;
  email?: string;
  keep: boolean;
  /** False: the login shows no screen that asks for patience. */
  wait?: boolean;
}

/** Why something was refused, and the field of the form that is to blame. */
export interface FieldFault {
  field: string;
  text: string;
}

type Answer = Record<string, unknown>;

async function request(url: string, params: Record<string, unknown>): Promise<unknown> {
  const form = new FormData();
  const fields = { ...params, launcherid: state.config.launcherID };
  for (const [name, value] of Object.entries(fields)) form.append(name, String(value ?? ''));
  let response: Response;
  try {
    response = await fetch(url, { method: 'POST', body: form });
  } catch {
    throw new Error(t('err-request'));
  }
  const answer = (await response.json().catch(() => undefined)) as Answer | undefined;
  // The service refuses with texts for people. Any other page of an error is no answer.
  if (!response.ok && !answer?.['error']) throw new Error(t('err-response'));
  return answer;
}

type Outcome = { answer: Answer; refusal?: undefined } | { answer?: undefined; refusal: FieldFault };

/** Asks for a record; whatever else comes is shown at the field that stands for the user. */
async function ask(url: string | null, params: Answer, userField: string): Promise<Outcome> {
  try {
    const answer = (await request(url ?? '', params)) as Answer | undefined;
    if (typeof answer !== 'object' || answer === null) throw new Error(t('err-response'));
    const { error, field } = answer;
    return error ? { refusal: { field: String(field ?? ''), text: String(error) } } : { answer };
  } catch (error) {
    return { refusal: { field: userField, text: (error as Error).message } };
  }
}

/** Shows for as long as it takes that the launcher is busy. */
async function patiently<T>(work: Promise<T>): Promise<T> {
  setWaitMode(true);
  try {
    return await work;
  } finally {
    setWaitMode(false);
  }
}

async function trySignup({ username, password, email }: LoginData): Promise<FieldFault | undefined> {
  const { lumSignupCmd } = state.config;
  return (await patiently(ask(lumSignupCmd, { username, password, email }, 'signup-username'))).refusal;
}

/** The terms as markup, if the service has any. */
async function signTerms(): Promise<string | undefined> {
  const { lumTermsCmd } = state.config;
  if (!lumTermsCmd) return undefined;
  const terms = await patiently(request(lumTermsCmd, {}).catch(() => undefined));
  return typeof terms === 'string' ? terms : undefined;
}

async function tryLogin(data: LoginData): Promise<FieldFault | undefined> {
  const { username, password = '', wait, keep } = data;
  const { autk } = state.profileData ?? {};
  const login = ask(
    state.config.lumLoginCmd,
    { username, password, ...(autk && { autk }) },
    'login-username',
  );
  const { answer, refusal } = await (password && wait !== false ? patiently(login) : login);
  setWaitMode(false);
  if (!answer) return refusal;
  LumAPI.loginData = data;
  await setProfileData(answer as Profile, keep);
  return undefined;
}

/** Sends the password to a user's mailbox; the service may have something to say about it. */
const recoverPassword = (username: string): Promise<Outcome> =>
  patiently(ask(state.config.lumRecoverCmd, { username }, 'recover-user'));

/** The app that the service names for a custom address. */
async function installApp(params: Answer): Promise<unknown> {
  const { lumInstallCmd } = state.config;
  return lumInstallCmd ? patiently(request(lumInstallCmd, params)) : undefined;
}

// ---- The profile, which may outlive the launcher ----

const profileKey = 'profile-data';
const tokenKey = 'console-token';

/** The token stays in the phone's key store alone, since apps reach all others. One that refuses keeps nobody from logging in. */
async function inKeyStore<T>(
  ask: (keys: NonNullable<typeof phone.keys>) => Promise<T>,
): Promise<T | undefined> {
  try {
    return phone.keys && (await ask(phone.keys));
  } catch (error) {
    console.warn('The key store has failed:', error);
    return undefined;
  }
}

/** Without a profile the user is logged out. */
async function setProfileData(profile?: Profile, keep = false): Promise<void> {
  if (profile && LumAPI.loginData) profile.username = LumAPI.loginData.username;
  if (!profile) LumAPI.loginData = undefined;
  state.profileData = profile;
  if (profile && keep) {
    const { autk, ...others } = profile;
    localStorage.setItem(profileKey, JSON.stringify(others));
    if (autk) await inKeyStore((keys) => keys.set(tokenKey, autk));
  } else {
    localStorage.removeItem(profileKey);
    await inKeyStore((keys) => keys.remove(tokenKey));
  }
}

async function keptProfile(): Promise<Profile | undefined> {
  try {
    const profile = JSON.parse(localStorage.getItem(profileKey) ?? 'null') as Profile | null;
    if (!profile) return undefined;
    const autk = await inKeyStore((keys) => keys.get(tokenKey));
    return autk ? { ...profile, autk } : profile;
  } catch {
    return undefined;
  }
}

/** Who has logged in for this time alone stays logged in. */
async function recall(): Promise<void> {
  state.profileData ??= await keptProfile();
  const { lumLoginCmd, lumLogin } = state.config;
  // A launcher without a login of its own still has apps.
  if (!state.profileData && lumLoginCmd && !lumLogin) state.profileData = { username: 'username' };
}

/** A page that was loaded again for the design environment alone has the list already. */
async function refreshUnlessPreviewing(): Promise<void> {
  if (!sessionStorage.getItem('reconnect')) await refreshApps();
}

/** Runs whenever the network is back. */
async function init(): Promise<void> {
  await recall();
  await refreshUnlessPreviewing();
}

async function refreshApps(isPatient = false): Promise<void> {
  const { profileData } = state;
  if (!profileData) return;
  const data = LumAPI.loginData ?? { username: profileData.username ?? '', keep: true };
  const login = tryLogin(data);
  if (!(await (isPatient ? patiently(login) : login))) LumAPI.onApps();
}

export const LumAPI = {
  /** With what the user has logged in, for as long as the launcher runs. */
  loginData: undefined as LoginData | undefined,
  /** The user's apps have come. */
  onApps(): void {},
  init,
  recall,
  refreshUnlessPreviewing,
  trySignup,
  signTerms,
  tryLogin,
  recoverPassword,
  installApp,
  refreshApps,
  setProfileData,
};

/** An app that the service names stays when the account's list changes, and can be removed. */
AppMan.installByUrl = (params) => {
  installApp(params)
    .then((config) => {
      if (typeof config !== 'object' || config === null) throw new Error('no app');
      AppMan.changeApps([{ ...config, beta: true, removable: true }]);
      AppMan.onInstalled();
    })
    .catch((error) => console.error('No app was installed:', error));
};
