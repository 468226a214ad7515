/*
 * Plays the launcher around the framed app page: window messages that carry `obj` go to
 * processRequest, and what the app object sends goes to the first frame, marked with the source
 * 'shell'.
 */
import type { ToShell } from '../../src/shared/bridge/message.ts';
import { processRequest } from '../../src/native/plugins/manager.ts';
import '../../src/plugins/shelldriverhandler/phone.ts';
import '../phone/page-phone.ts';
import { PhoneApp } from '../setup/phone-app.ts';

/** A launcher whose only plugin is the file handler. */
class FramedApp extends PhoneApp {
  override sendMessage(message: Parameters<PhoneApp['sendMessage']>[0]): void {
    window.frames[0]!.postMessage({ ...message, source: 'shell' }, '*');
  }
}
const app = new FramedApp('app');
addEventListener('message', ({ data }: MessageEvent<ToShell>) => {
  if (typeof data === 'object' && 'obj' in data) processRequest(app, data);
});
