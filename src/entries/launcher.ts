import { bridges } from '../shared/bridge/phone.ts';
import { AppDef } from '../native/apps/app.ts';
import { AppMan } from '../native/apps/manager.ts';
import { LumAPI } from '../native/account/client.ts';
import { TH } from '../native/page/touch.ts';
import { PlugMan } from '../native/plugins/manager.ts';
import { init } from '../native/start.ts';
import { state } from '../native/state.ts';
import { cordovaHost } from '../web/phone/cordova.ts';
import { cordovaCommon } from '../web/phone/cordova-common.ts';
import { cordovaServices } from '../web/phone/cordova-services.ts';
import { lend } from '../web/phone/host.ts';
import '../plugins/notification/dialogs.ts';

/** The launcher: the page that phones open first. A script behind this one brings what belongs to its build. */
lend(cordovaHost);
lend(cordovaCommon);
lend(cordovaServices);
Object.assign(globalThis, {
  Shell: state,
  PlugMan,
  AppMan,
  AppDef,
  LumAPI,
  TH,
  Plugin: bridges,
  handleOpenURL: AppMan.handleOpenURL,
});
window.addEventListener('load', () => void init());
