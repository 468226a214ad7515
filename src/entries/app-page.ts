import { setHost } from '../server/core/host.ts';
import { App } from '../server/core/namespace.ts';
import { startServerApp } from '../server/core/process/start.ts';
import { RemElem } from '../server/core/ui/rem-elem.ts';
import { scanAfterWork } from '../server/core/ui/observe/observer.ts';

/** The server side inside the page, beside the client. */
setHost({
  mode: 'page',
  send() {},
  exit() {},
  install({ exception }) {
    window.addEventListener('error', ({ error, message }) => exception(error ?? message));
    window.addEventListener('unhandledrejection', ({ reason }) => exception(reason));
  },
});
if (!RemElem.useProxy) scanAfterWork();
startServerApp();
Object.assign(globalThis, { App });
