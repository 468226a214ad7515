import { bridges, type PhoneRequest } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { AppMan } from '../apps/manager.ts';
import { fill, offer, onTap, valueOf } from '../page/classes.ts';
import { loadScript } from '../../web/load.ts';
import { clearErrors, setError, showPage } from '../page/page.ts';
import { setText, t } from '../page/texts.ts';
import { state } from '../state.ts';
import { completeServer, getDeviceType, withPort } from './addresses.ts';

/** The phone as a preview of the design environment, which starts and stops on it the app that is being edited. */

interface Socket {
  /** It is connected, or still tries to be. */
  readonly active: boolean;
  emit(name: string, content: unknown): unknown;
  on(name: string, listener: (content?: any) => void): unknown;
  io: { on(name: 'reconnect_failed', listener: () => void): unknown };
  disconnect(): unknown;
}
/** The socket client, once its script has come. */
export const client: { open?: (server: string) => Socket } = {};

const socketScript = 'js/socket.js';

const appName = 'ideapp';
const fields = ['connect-server', 'connect-username', 'connect-devicename'];

interface ConnectionData {
  server: string;
  username: string;
  devicename: string;
}
let connectionData: ConnectionData | undefined;
let socket: Socket | undefined;
/** The session of the environment that a scanned code has named; a server that somebody types forgets it. */
let scanned: { sid: string; server: string } | undefined;

const setTitle = (text: string): void => {
  const title = document.getElementById('wait-msg');
  if (title) setText(title, t(text) ?? '');
};

/** Takes what is typed into the form, completed; nothing when something is missing. */
export function verifyConnectionData(): ConnectionData | undefined {
  clearErrors();
  const [typed = '', username = '', devicename = ''] = fields.map(valueOf);
  const missing = [
    [typed, 'server'],
    [username, 'username'],
    [devicename, 'devicename'],
  ].find(([value]) => !value)?.[1];
  if (missing) {
    setError(`connect-${missing}`, t(`err-empty-${missing}`) ?? '');
    return undefined;
  }
  const server = completeServer(typed, state.config.ideDomain);
  fill('connect-server', server);
  if (scanned && completeServer(scanned.server, state.config.ideDomain) !== server) scanned = undefined;
  if (!scanned) {
    localStorage.setItem('connect-server', server);
    localStorage.setItem('connect-username', username);
  }
  localStorage.setItem('connect-devicename', devicename);
  return (connectionData = { server, username, devicename });
}

export async function openConnection(): Promise<void> {
  if (!connectionData) return;
  clearErrors();
  const { server, username, devicename } = connectionData;
  showPage('connection');
  setTitle('connect-msg');
  if (!client.open && !(await loadScript(socketScript))) {
    showPage('connect');
    return setError('', 'The socket client is missing');
  }
  const opened = client.open!(withPort(server));
  socket = opened;
  state.isPreviewing = true;
  const data = {
    userName: username,
    deviceName: devicename,
    deviceUuid: deviceId(),
    deviceType: getDeviceType(),
    ...(scanned && { sid: scanned.sid }),
  };
  opened.emit('deviceMessage', { type: 'handShake', data });
  const end = (text?: unknown): void => {
    if (socket !== opened) return;
    closeConnection();
    if (text) setError('', String(text));
  };
  opened.on('connect', () => setTitle('wait-msg'));
  opened.on('startApp', (path: unknown) => startPreview(server, String(path)));
  opened.on('stopApp', () => {
    setTitle('wait-msg');
    AppMan.stopApp(appName);
  });
  opened.on('veltError', ({ msg }: { msg?: unknown } = {}) => end(msg));
  opened.on('error', end);
  opened.on('connect_error', () => opened.active || end()); // refused for good
  opened.on('disconnect', () => end());
  opened.io.on('reconnect_failed', () => end());
}

const deviceId = (): string =>
  (phone.isPresent() && phone.device.read().uuid) || `ID${Math.random().toString().slice(2)}`;

function startPreview(server: string, path: string): void {
  setTitle('start-msg');
  const mode = path.includes('mode=offline') ? 'offline' : 'online';
  const url = withPort(server) + path;
  AppMan.changeApps([{ name: appName, url, ide: true, online: true, inplace: 'ios', mode }]);
  AppMan.startApp(appName);
}

export function closeConnection(): void {
  const closing = socket;
  if (!closing) return;
  // The end that the closing brings finds no connection any more.
  socket = undefined;
  connectionData = undefined;
  state.isPreviewing = false;
  closing.disconnect();
  AppMan.stopApp(appName);
  showPage('connect');
}

/** The environment shows a code that holds the whole form. */
async function scanCode(): Promise<void> {
  const scan = bridges['BarcodeScanner']?.commands['scan'];
  try {
    const text = await scan?.({}, {} as PhoneRequest);
    const { userName, server, sid } = JSON.parse(String(text)) as Record<string, string>;
    fill('connect-username', userName ?? '');
    fill('connect-server', server ?? '');
    scanned = sid && server ? { sid, server } : undefined;
    connect();
  } catch (error) {
    console.warn('No code was read:', error);
  }
}

function connect(): void {
  if (verifyConnectionData()) void openConnection();
}

/** Shows or hides the way to the environment. */
export function setDeveloperMode(isOn: boolean): void {
  for (const id of fields) fill(id, localStorage.getItem(id) ?? valueOf(id));
  offer('btn-connect-cont', isOn);
  offer('icon-connect', isOn);
}

export function wireConnection(): void {
  setDeveloperMode(state.config.developerMode);
  onTap('btn-connect', () => (state.page === 'connect' ? connect() : showPage('connect')));
  onTap('btn-connect-close', closeConnection);
  onTap('icon-connect', () => showPage('connect'));
  onTap('btn-qrcode', scanCode);
  offer('btn-qrcode-cont', false); // until the bridge of the scanner is there
}
