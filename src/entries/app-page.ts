import { Client } from '../client/runtime/namespace.ts';
import { joinServer, type ServerSide } from '../client/runtime/proxy.ts';
import { setHost } from '../server/core/host.ts';
import { App } from '../server/core/namespace.ts';
import { startServerApp } from '../server/core/process/start.ts';
import { RemElem } from '../server/core/ui/rem-elem.ts';
import { scanAfterWork } from '../server/core/ui/observe/observer.ts';
import '../server/core/ui/view.ts';
import '../server/fs/fs.ts';
import { keepFilesInPage } from '../server/fs/page.ts';
import { pageFiles } from '../web/files/page-files.ts';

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
keepFilesInPage(pageFiles(() => Client.resourceOrigin ?? location.origin));
joinServer(App as unknown as ServerSide);
Object.assign(globalThis, { App });
