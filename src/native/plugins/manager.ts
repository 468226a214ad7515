import type { DeviceCommand } from '../../shared/bridge/message.ts';
import { bridges, type Bridge, type HostedApp, type PhoneRequest } from '../../shared/bridge/phone.ts';
import { failureValue } from '../../shared/failure-text.ts';
import { loadScript } from '../../web/load.ts';
import { hold, releaseAll, releaseOne } from './held.ts';

/** The one door between the apps and the bridges to the phone's plugins. */

/** Bridges that have something to tell before anybody asks them. Each other comes with the first request for it. */
const early = ['Device', 'Keyboard', 'Notification', 'Preferences'];

/** How long a bridge may take to load and to start. Then the launcher goes on without it. */
const patience = 2000;

/** The bridges that are not there yet, by name: where their scripts are, and when they have come. */
const missing = new Map<string, { address: string; arrival?: Promise<void> }>();

/** The apps that have shown their first screen. */
const running = new Set<HostedApp>();
/** How often an app has stopped. */
const stops = new WeakMap<HostedApp, number>();

/** Makes the bridges of these plugins known, and waits for the early ones. One that fails keeps nobody waiting. */
export async function loadBridges(keys: readonly string[]): Promise<void> {
  for (const key of keys) missing.set(bridgeName(key), { address: `js/plugins/${key.toLowerCase()}.js` });
  await Promise.all(early.map(async (name) => arrivalOf(name)));
}

const bridgeName = (key: string): string => key.charAt(0).toUpperCase() + key.slice(1);

/** Lets a bridge come, if it is on its way; nothing when it is there, or when this launcher has none of that name. */
function arrivalOf(name: string): Promise<void> | undefined {
  const script = missing.get(name);
  if (!script) return undefined;
  return (script.arrival ??= inTime(name, load(name, script.address)).then(() => void missing.delete(name)));
}

async function load(name: string, address: string): Promise<void> {
  // A missing script is no fault: the configuration also names plugins that this launcher lacks.
  if (!(await loadScript(address))) return;
  const bridge = own(bridges, name);
  await bridge?.start?.();
  for (const app of running) bridge?.startApp?.(app);
}

async function inTime(name: string, work: Promise<void>): Promise<void> {
  let timer: number | undefined;
  const late = new Promise((_, reject) => {
    timer = window.setTimeout(() => reject(new Error(`no answer for ${patience} ms`)), patience);
  });
  try {
    await Promise.race([work, late]);
  } catch (error) {
    console.error(`The bridge ${name} has not started:`, error);
  } finally {
    clearTimeout(timer);
  }
}

/** A bridge for the launcher itself. */
export async function bridgeOf(name: string): Promise<Bridge | undefined> {
  await arrivalOf(name);
  return own(bridges, name);
}

/** Hands an app's request to the bridge that it names, and the answer to the app. */
export function processRequest(app: HostedApp, command: DeviceCommand): void {
  const { obj, id: method = '', cnt: params, cbId } = command;
  if (typeof obj !== 'string' || !obj) return;
  const plugin = obj.slice('device-'.length);
  const request: PhoneRequest = {
    app,
    plugin,
    method,
    cbId,
    sendEvent: (name, content, element) =>
      app.sendMessage({
        obj: element ?? `device-${request.plugin}`,
        id: `on${name}`,
        content,
        destination: 'app',
      }),
    answer: (outcome) => answer(request, outcome),
    hold: (name, release) => hold(app, `${plugin} ${name}`, release),
    release: (name) => releaseOne(app, `${plugin} ${name}`),
  };
  const name = bridgeName(plugin);
  const arrival = arrivalOf(name);
  if (!arrival) return run(name, request, params);
  // What an app has asked for before it stopped would be held for nobody.
  const asked = stops.get(app);
  void arrival.then(() => stops.get(app) === asked && run(name, request, params));
}

function run(name: string, request: PhoneRequest, params: unknown): void {
  const bridge = own(bridges, name);
  const command = bridge && own(bridge.commands, request.method);
  if (!command) return answer(request, { error: bridge ? 'Method not found' : 'Plugin not found' });
  try {
    command(params ?? {}, request)?.then(
      (result) => answerAnyhow(request, { result }),
      (error: unknown) => answerAnyhow(request, { error: failureValue(error) }),
    );
  } catch (error) {
    answer(request, { error: failureValue(error) });
  }
}

const own = <T>(record: Readonly<Record<string, T>>, name: string): T | undefined =>
  Object.hasOwn(record, name) ? record[name] : undefined;

/** What can't travel to the app is a failure that the app has to hear of. */
function answerAnyhow(request: PhoneRequest, outcome: object): void {
  try {
    answer(request, outcome);
  } catch (error) {
    answer(request, { error: failureValue(error) });
  }
}

function answer({ app, plugin, method, cbId }: PhoneRequest, outcome: object): void {
  app.sendMessage({
    obj: `device-${plugin}`,
    id: `${method}CB`,
    content: { ...outcome, cbId },
    destination: 'app',
  });
}

/** The app has shown its first screen. */
export function startApp(app: HostedApp): void {
  running.add(app);
  tellBridges((bridge) => bridge.startApp?.(app));
}

export function stopApp(app: HostedApp): void {
  running.delete(app);
  stops.set(app, (stops.get(app) ?? 0) + 1);
  releaseAll(app);
  tellBridges((bridge) => bridge.stopApp?.(app));
}

function tellBridges(tell: (bridge: Bridge) => void): void {
  for (const [name, bridge] of Object.entries(bridges)) {
    try {
      tell(bridge);
    } catch (error) {
      console.error(`The bridge ${name} has failed:`, error);
    }
  }
}

export const PlugMan = { loadBridges, processRequest, startApp, stopApp };
