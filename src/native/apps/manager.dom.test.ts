import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bridges, type HostedApp } from '../../shared/bridge/phone.ts';
import { lend } from '../../web/phone/host.ts';
import { state } from '../state.ts';
import { AppMan } from './manager.ts';

// An empty page is all that the frames load.
(window as any).happyDOM.settings.enableIframePageLoading = true;

const back = vi.fn();
const update = vi.fn();
AppMan.init({ back, update });

const origin = 'https://club.test';
/** What reached an app's frame, with the origin that it was meant for. */
let received: [name: string, message: any, target: string][];
const stopped: string[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  received = [];
  state.isOffline = false;
  lend({ statusBar: { overlaysWebView() {} } as never, exit: undefined });
  bridges['Test'] = {
    commands: { ask: async () => 'secret' },
    stopApp: ({ name }: HostedApp) => void stopped.push(name),
  };
  localStorage.clear();
  AppMan.loadApps();
  AppMan.changeApps(['Club', 'Other'].map((name) => ({ name, url: 'about:blank', online: true })));
});
afterEach(() => {
  for (const name of AppMan.apps.keys()) AppMan.stopApp(name);
  vi.runAllTimers();
  vi.useRealTimers();
  stopped.length = 0;
});

const frameOf = (name: string) => document.getElementById(name) as HTMLIFrameElement | null;

/** Starts an app, as far as its frame. */
async function open(name: string): Promise<void> {
  AppMan.startApp(name);
  await vi.advanceTimersByTimeAsync(0);
  const postMessage = (message: any, target: string): void => void received.push([name, message, target]);
  Object.defineProperty(frameOf(name), 'contentWindow', { value: { postMessage } });
}
function say(name: string, data: unknown, from = origin): void {
  const source = frameOf(name)!.contentWindow!;
  window.dispatchEvent(Object.assign(new Event('message'), { data, origin: from, source }));
}
async function run(name: string): Promise<void> {
  await open(name);
  say(name, { viewmsg: 'appStarted', params: { sid: 's1' } });
}
const ids = () => received.splice(0).map(([name, { id }]) => `${name} ${id}`);

test('a page to which an app has moved gets nothing of the phone', async () => {
  await run('Club');
  received.length = 0;
  say('Club', { obj: 'device-test', id: 'ask' });
  await vi.advanceTimersByTimeAsync(0);
  expect(received).toMatchObject([['Club', { content: { result: 'secret' }, source: 'shell' }, origin]]);

  say('Club', { obj: 'device-test', id: 'ask' }, 'https://stranger.test');
  say('Club', 'appStopped', 'https://stranger.test');
  await vi.advanceTimersByTimeAsync(0);
  expect(received).toHaveLength(1);
  expect(AppMan.apps.get('Club')!.run.at).toBe('running');
});

test('an app that starts again while it leaves keeps its new frame', async () => {
  await run('Club');
  const first = frameOf('Club');
  say('Club', 'appStopped');
  expect(stopped).toEqual(['Club']);
  await vi.advanceTimersByTimeAsync(300);
  await run('Club');
  expect(frameOf('Club')).not.toBe(first);
  await vi.advanceTimersByTimeAsync(1000);
  expect(frameOf('Club')).not.toBeNull();
  expect(AppMan.apps.get('Club')!.run.at).toBe('running');
});

test('parameters wait for the first screen of an app that starts', async () => {
  await open('Club');
  received.length = 0;
  AppMan.handleOpenURL('club://Club?ride=7');
  AppMan.startApp('Club'); // the launcher's own start comes a little later
  say('Club', { obj: 'device-test', id: 'tell' }); // the app speaks before its screen stands
  expect(ids()).not.toContain('Club onCommand');
  say('Club', { viewmsg: 'appStarted', params: {} });
  const command = (ride: string) => ['Club', { id: 'onCommand', content: { query: { ride } } }, origin];
  expect(received.at(-1)).toMatchObject(command('7'));

  // An online app loads its page again, and the old one would take the parameters with it.
  received.length = 0;
  AppMan.handleOpenURL('club://Club?ride=8');
  expect([received, stopped]).toEqual([[], ['Club']]);
  say('Club', { viewmsg: 'appStarted', params: {} });
  expect(received.at(-1)).toMatchObject(command('8'));
});

test('an app that is removed while it leaves does not come back to the list', async () => {
  const list = document.body.appendChild(Object.assign(document.createElement('div'), { id: 'apps-list' }));
  AppMan.loadApps();
  expect(list.children).toHaveLength(2);
  await run('Club');
  AppMan.deleteApp('Club');
  await vi.advanceTimersByTimeAsync(1000);
  expect([...list.children].map(({ id }) => id)).toEqual(['apps-Other']);
  list.remove();
});

test('an app whose package is gone leaves the launcher free', async () => {
  const complaints = vi.spyOn(console, 'error').mockImplementation(() => {});
  const root = vi.fn(() => Promise.reject(new Error('NOT_FOUND_ERR')));
  lend({ files: { root, addressOf: () => '' } });
  AppMan.changeApps([{ name: 'Hike', url: '', installed: true, dir: 'file:///apps/Hike/' }], { isOwn: true });
  AppMan.startApp('Hike');
  await vi.advanceTimersByTimeAsync(0);
  const app = AppMan.apps.get('Hike')!;
  expect([app.run.at, app.record.installed, frameOf('Hike')]).toEqual(['off', false, null]);
  expect(complaints).toHaveBeenCalledWith("Hike can't start:", new Error('its package is gone'));
  complaints.mockRestore();
});

test('apps hear once that the phone sleeps and wakes up, and updates are asked for each time', async () => {
  await run('Club');
  ids();
  for (const name of ['resume', 'pause', 'resign', 'active', 'resume'])
    document.dispatchEvent(new Event(name));
  expect(ids()).toEqual(['Club onPause', 'Club onResume']);
  expect(update).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(update).toHaveBeenCalledTimes(2);
});

test('the back key belongs to the app on top, except just after a scan, and else to the launcher', async () => {
  const step = vi.spyOn(history, 'back').mockImplementation(() => {});
  const press = () => document.dispatchEvent(new Event('backbutton'));
  press();
  expect(back).toHaveBeenCalledTimes(1);
  await run('Club');
  AppMan.disableBackButton(250);
  press();
  expect(step).not.toHaveBeenCalled();
  vi.advanceTimersByTime(250);
  press();
  expect([step.mock.calls.length, back.mock.calls.length]).toEqual([1, 1]);
  step.mockRestore();
});

test("an account's list replaces the one before, but for apps of custom addresses", () => {
  AppMan.apps.get('Other')!.record.beta = true;
  AppMan.changeApps(
    [
      { name: 'New', url: 'about:blank', online: true },
      { name: 'ideapp', ide: true, url: 'about:blank', online: true },
    ],
    { reset: true },
  );
  const shown = [...AppMan.apps.values()].filter(({ record }) => record.visible).map(({ name }) => name);
  expect(shown).toEqual(['Other', 'New']);
  AppMan.loadApps();
  expect([...AppMan.apps.keys()]).toEqual(['Club', 'Other', 'New']);
});

test('an app that needs the network does not start without one', async () => {
  state.isOffline = true;
  AppMan.startApp('Club');
  await vi.advanceTimersByTimeAsync(0);
  expect(frameOf('Club')).toBeNull();
});
