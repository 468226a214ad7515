import { getClassByName } from '../server/core/namespace.ts';
import type { Session } from '../server/core/session/session.ts';
import { unCamelCase } from '../server/core/text/style-values.ts';
import { installPlugins } from '../server/device/plugin-proxies.ts';
import type { File } from '../server/fs/file.ts';
import { defineValueLists } from './values/define-lists.ts';

/** The colours and switches of the app: "$" and a name stands for the value in styles and in names of style sheets. */
const theme = {
  primary: '#e5550c',
  secondary: '#da9b34',
  dark: '#1a1a18',
  gray1: '#191F28',
  gray2: '#4A4A4A',
  gray3: '#B6B6B7',
  gray4: '#D8D8D8',
  gray5: '#F0F0F0',
  gray6: '#F8F9FA',
  /** The device object turns it to "ios" on such a phone. */
  ionPlatform: 'md',
  danger: '#eb0028',
  light: '#F4F4F4',
  bright: '#ffe811',
  vibrant: '#a7a9ab',
  /** The widgets let the phone answer a touch. */
  haptic: 'true',
  darksoft: '#292929',
  darksoft2: '#404040',
  green: '#4CAF50',
  blue: '#2196F3',
  lime: '#CDDC39',
  teal: '#009688',
};

/** Names in styles that Safari knew with a prefix only. */
const prefixed = [
  'alignItems',
  'flex',
  'flexDirection',
  'flexWrap',
  'justifyContent',
  'transform',
  'flexGrow',
  'flexShrink',
  'alignSelf',
  'flexFlow',
  'inlineFlex',
  'order',
  'alignContent',
];
const style = Object.fromEntries(
  prefixed.map((name) => {
    const dashed = unCamelCase(name);
    return [name, `$ua=safari:-webkit-${dashed};${dashed}`];
  }),
);

/** What the set-up needs of the root page, which opens and informs the screens. */
interface RootPage {
  postMessage(app: Session, message: object): void;
  setonline(app: Session, online: boolean): void;
}
const rootPage = (): RootPage | undefined => getClassByName('Main') as RootPage | undefined;

/** The link between a phone's session and the cloud, as far as its handlers go. */
interface Link {
  autoReconnectTimeout: number;
  DO?: {
    onConnect(outcome: { success?: unknown }, done?: () => void): void;
    onDisconnect(): void;
  };
}

/** Milliseconds between two tries to reach the cloud again. */
const retryAfter = 100;

interface Notification {
  message?: string;
  additionalData?: { foreground?: boolean };
}

/** Gives a new session of the club its looks, the phone's plugins and its handlers, before anything else runs. */
export function setUpSession(app: Session): void {
  app.theme = { ...theme };
  app.style = { ...style };
  installPlugins(app);
  const { camera, notification } = app.device;
  camera.onUpload = (photo: File) => rootPage()?.postMessage(app, { type: 'camera', photo });
  camera.onTransfer = (event: object) => rootPage()?.postMessage(app, { type: 'transfer', event });
  // A phone shows nothing by itself while the app is in front.
  notification.onClick = ({ message, additionalData }: Notification) => {
    if (additionalData?.foreground) app.popup({ type: 'toast', message: message ?? '' });
  };
  watchLink(app, app.sync as unknown as Link);
  defineValueLists();
}

/** The user of a phone sees whether the cloud can be reached. */
function watchLink(app: Session, link: Link): void {
  if (!link.DO) return;
  const told = (online: boolean | undefined): void => {
    if (!app.runsLocally()) return;
    if (online !== undefined) rootPage()?.setonline(app, online);
    link.autoReconnectTimeout = retryAfter;
  };
  link.DO.onConnect = ({ success }, done) => {
    told(success ? true : undefined);
    done?.();
  };
  link.DO.onDisconnect = () => told(false);
}
