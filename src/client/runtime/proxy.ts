import { io } from 'socket.io-client';
import type { UiCommand } from '../../shared/wire/ui-command.ts';
import type { UiEvent } from '../../shared/wire/ui-event.ts';
import { Client, type Channel } from './namespace.ts';
import { getQueryVariable } from './page.ts';
import { createApp, setProxy, takeId } from './start.ts';

/**
 * The channel of a page that holds both sides. Before the start it loads the app's server classes, one script after the
 * other. A page of the design environment gets them over a socket instead.
 */

/** What the channel uses of the server side; the page's entry hands it in. */
export interface ServerSide {
  createSession(): LocalSession;
  processAppMessage(message: { type: 'appmsg'; sid: string; cid?: string | null; content: UiEvent[] }): void;
  /** Gives a session the files that a widget sends, and the text of its answer back. */
  takeFiles(
    session: LocalSession,
    query: Readonly<Record<string, string>>,
    files: readonly File[],
  ): Promise<string>;
  FS?: { createFS(options: { app: LocalSession }): unknown };
  fs?: unknown;
  /** The app's classes in their order, as addresses seen from the page, without ending. */
  classesToLoad?: string[];
  NativeSQLiteAdaptor?: { processMessage(message: unknown): void };
}

interface LocalSession {
  id: string;
  proxy?: Channel;
}

let server: ServerSide;

/** The rest of the app's code: it needs every class. */
const appFile = '../server/app';

/** Set by the list of classes in a page that comes with them. */
const isPackaged = (): boolean => Boolean((globalThis as { OfflineBuild?: boolean }).OfflineBuild);

interface DesignSocket {
  send(content: Record<string, unknown>): void;
}

export const LocalProxy = {
  session: undefined as LocalSession | undefined,
  socket: undefined as DesignSocket | undefined,

  createProxy(): void {
    const packaged = isPackaged();
    if (packaged) {
      LocalProxy.socket = { send() {} };
      Client.appVersion ??= location.search.slice(1);
      LocalProxy.loadClasses(Client.resourceName, Client.appVersion, () => LocalProxy.runApplication());
    } else {
      LocalProxy.socket = connectToDesign();
      if (!LocalProxy.socket) return;
      LocalProxy.socket.send({ request: 'offcode', ga: true }); // every page that runs this knows generators
    }
    window.addEventListener('message', ({ data }: MessageEvent<{ destination?: string } | undefined>) => {
      if (data?.destination === 'dm') server.NativeSQLiteAdaptor?.processMessage(data);
    });
  },

  /** A script that does not load ends the start: the classes behind it need it. */
  loadClasses(appName: string | undefined, version: string | undefined, callback: () => void): void {
    const entries = [...(server.classesToLoad ?? [])];
    if (entries.length && isPackaged()) entries.push(appFile);
    const loadNext = (): void => {
      const entry = entries.shift();
      if (!entry) return callback();
      const script = document.createElement('script');
      script.src = addressOf(entry, appName) + (version ? `?${version}` : '');
      script.onload = loadNext;
      script.onerror = () => console.error(`Error while loading script ${script.src}`);
      document.head.append(script);
    };
    loadNext();
  },

  runApplication(): void {
    console.log('Create App');
    const session = server.createSession();
    LocalProxy.session = session;
    session.proxy = LocalProxy;
    server.fs = server.FS?.createFS({ app: session });
    setProxy(LocalProxy);
    createApp();
  },

  /** The session sends commands, everybody else events. */
  send(sender: unknown, messages: UiEvent[] | UiCommand[], cid?: string | null): void {
    const copies = messages.map(copyOf);
    if (sender && sender === LocalProxy.session) Client.mainFrame.processRequest(copies);
    else
      server.processAppMessage({ type: 'appmsg', sid: 'S1', cid: cid ?? null, content: copies as UiEvent[] });
  },

  takeFiles(query: Readonly<Record<string, string>>, form: FormData): Promise<string> {
    const files = [...form.values()].filter((value) => typeof value !== 'string');
    return server.takeFiles(LocalProxy.session!, query, files);
  },

  stopApplication(): void {
    LocalProxy.socket?.send({ request: 'stop' });
  },
  /** Hands what the session's trace has recorded to the design environment. */
  sendDTT(data: unknown): void {
    LocalProxy.socket?.send({ request: 'dtt', content: data });
  },
};

/** Joins the channel with the server side of the same page. */
export function joinServer(side: ServerSide): void {
  server = side;
  Client.Proxy = LocalProxy;
}

/**
 * A socket would copy too: neither side may change what the other still holds. What goes to the phone's plugins and comes
 * from them may hold bytes and dates, which such a copy would lose, and nobody changes it.
 */
function copyOf<M extends UiEvent | UiCommand>(message: M): M {
  const ofDevice = message.obj?.startsWith('device-') || ('source' in message && message.source === 'shell');
  return ofDevice ? message : (JSON.parse(JSON.stringify(message)) as M);
}

function addressOf(entry: string, appName: string | undefined): string {
  if (appName) return `${Client.resourceHive ?? ''}apps/${appName}${entry.replace(/^\.\./, '')}.js`;
  const page = Client.resourceHome ?? Client.resourceOrigin ?? document.baseURI;
  return new URL(`${entry}.js`, page).href;
}

/** The design environment pushes the app's code to the page that it has opened, over the page's own origin alone. */
function connectToDesign(): DesignSocket | undefined {
  const sid = takeId('sid', true);
  const cid = takeId('cid', true);
  const [acid, appid] = [getQueryVariable('acid'), getQueryVariable('appid')];
  if (!sid) {
    window.alert('Cannot connect to IDE server: session ID not specified');
    return undefined;
  }
  const socket = io(Client.resourceOrigin ?? location.origin);
  socket.on('offmsg', ({ type, content }: { type: string; content?: unknown }) => {
    if (type === 'eval') runPushedCode(String(content));
    else if (type === 'events') LocalProxy.send(undefined, content as UiEvent[]);
    else if (type === 'codecomplete') {
      LocalProxy.loadClasses(undefined, undefined, () => LocalProxy.runApplication());
    }
  });
  socket.on('disconnect', () => Client.mainFrame?.terminate());
  socket.emit('asid', { sid, acid, cid });
  return { send: (content) => void socket.emit('offmsg', { appid, sid, content }) };
}

function runPushedCode(text: string): void {
  try {
    // oxlint-disable-next-line no-eval -- it runs as a script of the page: later code uses its declarations
    (0, eval)(text);
  } catch (error) {
    console.error('Syntax Error:', error);
    console.warn(text);
  }
}
