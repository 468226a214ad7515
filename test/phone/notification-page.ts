import '../../src/plugins/notification/browser.ts';
import { emulations, type EmulatorRequest } from '../../src/shared/bridge/emulation.ts';

/** The browser's side of the plugin, as the emulator of the shell uses it. */
const events: [name: string, result: unknown][] = [];
const plugin = new emulations['Notification']!({
  isNotSlave: true,
  sendEvent: ({ result }, name) => void events.push([name, result]),
  uploadAddress: () => '',
}) as Record<string, (request: EmulatorRequest) => void>;

export const notifications = {
  events,
  /** Gives the answer; a command without one gives nothing after a while. */
  ask: (method: string, params: Record<string, unknown>): Promise<unknown> =>
    new Promise((resolve) => {
      plugin[method]!({
        method,
        plugin: 'notification',
        params,
        setResult: (result) => resolve({ result }),
        setError: (error) => resolve({ error }),
      });
      if (method === 'schedule') resolve(undefined);
    }),
};
Object.assign(globalThis, { notifications });
