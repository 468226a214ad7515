import type { ShellMessage, ToShell } from '../../shared/bridge/message.ts';
import { processRequest } from '../plugins/manager.ts';
import type { AppDef } from './app.ts';
import { onLoad, stop } from './run.ts';

/**
 * What an app and the launcher tell each other. A frame may move to another page, which must not get the phone: the origin
 * of the first message after a start is the app's, and nobody else is heard or spoken to.
 */

/** Pages of files have no origin of their own, and none that a message could name. */
const targetOf = (origin: string): string => (origin === 'null' ? '*' : origin);

export function sendMessage(app: AppDef, message: ShellMessage): void {
  const { run } = app;
  if (run.at !== 'starting' && run.at !== 'running') return;
  app.isCalled ||= message.id === 'onClick';
  const target = app.isInPlace() ? window : (run.frame as HTMLIFrameElement).contentWindow;
  if (run.origin !== undefined) target?.postMessage({ ...message, source: 'shell' }, targetOf(run.origin));
}

/** Takes a message that came from the app's window. */
export function onMessage(app: AppDef, { data, origin }: MessageEvent<ToShell>): void {
  const { run } = app;
  if (run.at !== 'starting' && run.at !== 'running') return;
  run.origin ??= origin;
  if (origin !== run.origin) {
    console.warn(`${app.name} has moved to another place, which gets no answer`);
    return;
  }
  if (data === 'appStopped') {
    if (run.at === 'running') stop(app, true);
  } else if (typeof data !== 'object' || data === null) return;
  else if ('viewmsg' in data) {
    if (data.viewmsg === 'appStarted') onLoad(app, data.params);
  } else processRequest(app, data);
}
