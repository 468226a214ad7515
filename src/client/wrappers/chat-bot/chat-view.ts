import type {
  ChatView as Properties,
  ChatViewOperations,
} from '../../../shared/widgets/wrappers/chat-view.ts';
import type { ShellMessage } from '../../../shared/bridge/message.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { getQueryVariable } from '../../runtime/page.ts';
import type { View } from '../../runtime/view.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { later, listen, owned } from '../../runtime/element/owned.ts';
import { eventOf } from '../../ui/report.ts';
import { isScript } from '../../runtime/element/script-address.ts';
import { findElement, readOperation } from './dom-operation.ts';
import { firstText, heard } from './speech.ts';

type Settings = Record<string, unknown>;

interface Speech {
  rate: number;
  text: string;
  locale: string | undefined;
}

/** What the page in the frame tells. */
interface PageEvent {
  chatEventId?: string;
  speak?: string;
  error?: unknown;
  payload?: { DOMOperations?: { description?: string }[]; [name: string]: unknown };
  [name: string]: unknown;
}

const permissions = { read: 'r', readWrite: 'rw' } as const;

/** ms without another word after which the user has ended, on iOS. */
const silence = 1000;

const speechAnswers = [
  'hasPermissionCB',
  'requestPermissionCB',
  'startListeningCB',
  'stopListeningCB',
  'speakCB',
];

const told =
  <N extends 'title' | 'icon' | 'css'>(name: N, command: string) =>
  (view: ChatView, value: string): void => {
    view[name] = value;
    view.sendCommand(command, { [name]: value });
  };

const properties: PropertyTable<ChatView, Properties> = {
  botName(view, name) {
    view.botName = name;
  },
  title: told('title', 'changetitle'),
  icon: told('icon', 'changeicon'),
  serverUrl(view, address) {
    view.serverUrl = address;
  },
  DOMAccess(view, access) {
    view.DOMAccess = access;
  },
  enabled(view, enabled) {
    view.enabled = Boolean(enabled);
    if (!enabled || view.serverUrl === undefined) return;
    const address = `${view.serverUrl}/chatbotserver?cmd=chatview&addsid`;
    if (!isScript(view, address)) view.domObj.src = address;
  },
  microphone(view, show) {
    view.microphone = show;
    view.sendCommand('showmicrophone', { show });
  },
  apiKey(view, key) {
    view.apiKey = key;
  },
  css: told('css', 'changecss'),
};

/** A chat with a bot, whose page stands in a frame and may read or change elements of the screens. */
export class ChatView extends Element implements Record<keyof ChatViewOperations, unknown> {
  static Permissions = permissions;

  declare domObj: HTMLIFrameElement;
  declare botName?: string;
  declare title?: string;
  declare icon?: string;
  declare css?: string;
  declare serverUrl?: string;
  declare DOMAccess?: string;
  declare microphone: boolean;
  declare apiKey?: string;
  declare connectionData: { serverUrl: string; appName: string } | undefined;
  declare speakQueue: Speech[];
  declare speaking?: boolean;
  /** The page has asked to hear the user, and hasn't ended it yet. */
  declare listening?: boolean;
  declare sessionLanguage?: string;
  /** On iOS: what was heard last, and what ends the waiting for more. */
  declare iosResult?: string | undefined;
  declare iosTimeout?: (() => void) | undefined;

  override build(definition: WidgetDefinition): void {
    Object.assign(this, { microphone: true, enabled: false, speakQueue: [] });
    this.connectionData = this.getConnectionData();
    const frame = document.createElement('iframe');
    Object.assign(frame.style, { display: 'block', width: '100%', height: '100%', border: 'none' });
    this.domObj = frame;
    this.parent.appendChildObject(this, frame);
    this.updateElement(definition);
    this.attachEvents(definition.events);
    listen(this, window, 'message', ({ source, origin, data }) => {
      const { msg } = (data ?? {}) as { msg?: PageEvent };
      if (source === frame.contentWindow && origin === this.origin() && msg) this.handlePostMessage(msg);
    });
    owned(this, () => {
      Client.mainFrame.device.unregisterElement(this);
      frame.blur(); // or the whole page would lose the focus with it, as if the user had left the app
    });
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  /** Of loading, only the page itself tells the server side. */
  override attachEvents(names?: string[]): void {
    if (takeEvent(names, 'onLoad') && this.isIos()) {
      this.domObj.addEventListener('load', () => later(this, 0, () => this.sendCommand('forcestart')));
    }
    super.attachEvents(names);
  }

  private isIos(): boolean {
    return Client.mainFrame.device.operatingSystem === 'ios';
  }

  // ---- To the page ----

  /** The only site that may hear the app, and be heard. */
  private origin(): string | undefined {
    return this.serverUrl === undefined ? undefined : new URL(this.serverUrl, location.href).origin;
  }

  sendMessage(message: { body?: { cmd?: string; args?: Settings } } = {}): void {
    const origin = this.origin();
    if (!this.enabled || !origin) return;
    const { apiKey, connectionData: febe } = this;
    const args = { ...message.body?.args, ...(apiKey && { apiKey }), ...(febe && { febe }) };
    const query = { ...message, body: { ...message.body, args }, mode: 'client' };
    const isInShell = Client.mainFrame.device.hasNativeShell();
    const wrapped = { id: 'onCommand', content: { query }, source: 'shell', mode: 'client' };
    this.domObj.contentWindow?.postMessage(isInShell ? wrapped : query, origin);
  }
  sendCommand(id: string, params?: unknown): void {
    this.sendMessage({ body: { cmd: 'chatviewcommand', args: { id, params } } });
  }

  startSession(params?: { language?: string; [name: string]: unknown }): void {
    this.sessionLanguage = params?.language || 'it-IT';
    this.sendMessage({ body: { cmd: 'startsession', args: { bot: this.botName, params } } });
  }
  endSession(): void {
    this.sendMessage({ body: { cmd: 'endsession', args: { bot: this.botName } } });
  }
  addMessage(text: string): void {
    const args = { bot: this.botName, params: { text, show: true } };
    this.sendMessage({ body: { cmd: 'chatmessage', args } });
  }
  sendData(data: unknown): void {
    this.sendCommand('senddata', data);
  }
  startListening(): void {
    this.sendCommand('startlistening');
  }
  stopListening(): void {
    this.sendCommand('stoplistening');
  }

  /** Where the bot reaches the running app, in a test that nothing starts today. */
  getConnectionData(): { serverUrl: string; appName: string } | undefined {
    const [sid, appid] = [getQueryVariable('sid'), getQueryVariable('appid')];
    if (!sid || !appid || !Client.mainFrame.theme['isFebe']) return undefined;
    return { serverUrl: `${location.origin}/${sid}`, appName: `${appid}/run` };
  }

  // ---- From the page ----

  handlePostMessage({ chatEventId: id, ...record }: PageEvent): void {
    // Other names are the widgets' own: with them the page could change this element, also what it may do itself.
    if (!this.enabled || typeof id !== 'string' || !id.startsWith('on')) return;
    let content: unknown = record;
    if (id === 'onError') content = record.error;
    else if (id === 'onMessage') this.takeMessage(record);
    else if (id === 'onStartListening' || id === 'onStopListening') {
      this.listening = id === 'onStartListening';
      this.listen(this.listening);
    } else if (id === 'onFocus') {
      this.domObj.focus();
      this.sendCommand('focusinput');
    } else if (id === 'onLoad') {
      const { title, icon, microphone: show, css } = this;
      this.sendCommand('changetitle', { title });
      this.sendCommand('changeicon', { icon });
      this.sendCommand('showmicrophone', { show });
      this.sendCommand('changecss', { css });
    }
    const isEmpty = typeof content === 'object' && !Object.keys(content ?? {}).length;
    Client.mainFrame.sendEvents([eventOf(this, id, isEmpty ? undefined : content)]);
  }

  private takeMessage(record: PageEvent): void {
    const { payload, speak: text } = record;
    const operations = payload?.DOMOperations;
    if (Array.isArray(operations)) for (const one of operations) this.executeDOMOperation(one);
    delete payload?.DOMOperations;
    if (!text) return this.speak(true);
    this.speakQueue.push({ rate: this.isIos() ? 1.5 : 1, text, locale: this.sessionLanguage });
    if (!this.speaking) this.speak();
    delete record.speak;
  }

  executeDOMOperation(given?: { description?: string }): void {
    const { enabled, DOMAccess: access } = this;
    if (!enabled || !access || !given) return;
    const operation = readOperation(String(given.description ?? ''));
    const { path, property } = operation;
    if (!path.length) return; // a view takes no changes
    const element = this.findInViews(path);
    if (!element) return;
    if (operation.kind === 'change') {
      if (access !== permissions.readWrite) return;
      return element.setProperty({ propName: property, propValue: operation.value });
    }
    const propertyValue: unknown = Reflect.get(element, property);
    const isPlain = ['string', 'number', 'boolean'].includes(typeof propertyValue);
    const answer = { objectName: element.name, propertyName: property, ...(isPlain && { propertyValue }) };
    this.sendCommand('getproperty', answer);
  }

  private findInViews(path: string[]): Element | undefined {
    for (const view of Client.mainFrame.views) {
      const found = this.findElement(view, path);
      if (found) return found;
    }
    return undefined;
  }
  findElement(element: Element | View, path: string[]): Element | undefined {
    return findElement(element as Element, path);
  }

  // ---- Speech ----

  private ask(id: string, cnt: object): void {
    const cbId = `fake${id[0]!.toUpperCase()}${id.slice(1)}CB`; // answers come by their names
    Client.mainFrame.device.processRequest({ obj: 'device-speech', id, cbId, cnt });
  }

  listen(on: boolean): void {
    if (!on) return this.ask('stopListening', { options: {} });
    Client.mainFrame.device.registerElement(this, [...speechAnswers, 'onSpeechRecognized']);
    this.ask('hasPermission', { options: {} });
  }

  private record(): void {
    const options = { showPartial: this.isIos(), interimResults: true, language: this.sessionLanguage };
    this.ask('startListening', { options });
  }

  override handleRegisteredEvent({ id, content }: ShellMessage): void {
    const { result } = (content ?? {}) as { result?: unknown };
    if (id === 'hasPermissionCB') {
      if (result === true) this.record();
      else this.ask('requestPermission', { options: {} });
    } else if (id === 'requestPermissionCB') {
      if (result === true) this.record();
    } else if (id === 'startListeningCB') {
      if (this.isIos()) return;
      const isAnswered = result !== undefined && result !== null;
      this.endListening(isAnswered && { text: firstText(result), cancel: result === '0' });
    } else if (id === 'stopListeningCB') {
      this.iosTimeout?.();
      this.iosResult = undefined;
      // A text that is being spoken still has to tell its end, or the next ones would wait for ever.
      if (this.speaking) Client.mainFrame.device.registerElement(this, ['speakCB']);
      else Client.mainFrame.device.unregisterElement(this);
    } else if (id === 'onSpeechRecognized') this.onSpeech(content);
    else if (id === 'speakCB') this.speak();
  }

  private endListening(result: object | false | undefined): void {
    this.listen(false);
    if (result && this.listening) this.sendCommand('listeningresult', result);
  }

  private onSpeech(content: unknown): void {
    const { text, isFinal } = heard(content);
    if (!isFinal) this.sendCommand('partiallisteningresult', { text });
    if (!this.isIos()) return;
    this.iosTimeout?.();
    this.iosResult = firstText(content);
    this.iosTimeout = later(this, silence, () => {
      const { iosResult: text } = this;
      this.endListening(text ? { text } : undefined);
    });
  }

  /** Goes on with the next text that waits; without one the device falls silent, and the user has the word again. */
  speak(shutUp?: boolean): void {
    if (shutUp) this.speakQueue = [];
    const next = this.speakQueue.shift();
    const wasSpeaking = this.speaking;
    this.speaking = Boolean(next); // the answer may come at once
    if (next) {
      Client.mainFrame.device.registerElement(this, ['speakCB']);
      this.ask('speak', { msg: next });
    } else if (wasSpeaking) {
      this.ask('speak', { msg: { text: '', locale: this.sessionLanguage } });
      if (!shutUp) this.startListening();
    }
  }
}
publish({ ChatView });
