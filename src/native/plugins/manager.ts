import type { DeviceCommand } from '../../shared/bridge/message.ts';
import { bridges, type Bridge, type HostedApp, type PhoneRequest } from '../../shared/bridge/phone.ts';
import { loadScript } from '../../web/load.ts';
import { hold, releaseAll, releaseOne } from './held.ts';

/** The one door between the apps and the bridges to the phone's plugins. */

/** How long a bridge may take to load and to start. Then the launcher goes on without it. */
const patience = 2000;

/** Loads the bridges of these plugins side by side and starts them; one that fails keeps nobody waiting. */
export async function loadBridges(keys: readonly string[], home = 'js/plugins/'): Promise<void> {
  const before = { ...bridges };
  await Promise.all([
    ...Object.keys(before).map(start),
    ...keys.map(async (key) => {
      const name = bridgeName(key);
      // A missing script is no fault: the configuration also names plugins that this launcher lacks.
      await inTime(name, loadScript(`${home}${key.toLowerCase()}.js`));
      if (bridges[name] !== before[name]) await start(name);
    }),
  ]);
}

const bridgeName = (key: string): string => key.charAt(0).toUpperCase() + key.slice(1);

async function start(name: string): Promise<void> {
  if (Object.hasOwn(bridges, name)) await inTime(name, (async () => bridges[name]!.start?.())());
}

async function inTime(name: string, work: Promise<unknown>): Promise<void> {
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
  const bridge = own(bridges, bridgeName(plugin));
  const run = bridge && own(bridge.commands, method);
  if (!run) return answer(request, { error: bridge ? 'Method not found' : 'Plugin not found' });
  try {
    run(params ?? {}, request)?.then(
      (result) => succeed(request, result),
      (error: unknown) => answer(request, { error: textOf(error) }),
    );
  } catch (error) {
    answer(request, { error: textOf(error) });
  }
}

const own = <T>(record: Readonly<Record<string, T>>, name: string): T | undefined =>
  Object.hasOwn(record, name) ? record[name] : undefined;

/** A result that can't travel to the app is a failure that the app has to hear of. */
function succeed(request: PhoneRequest, result: unknown): void {
  try {
    answer(request, { result });
  } catch (error) {
    answer(request, { error: textOf(error) });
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

const textOf = (error: unknown): unknown => (error instanceof Error ? error.message : error);

/** The app has shown its first screen. */
export function startApp(app: HostedApp): void {
  tellBridges((bridge) => bridge.startApp?.(app));
}

export function stopApp(app: HostedApp): void {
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
