import type { Requirements, ViewConfig } from '../../../shared/wire/element-config.ts';
import type { PopupOptions } from '../../../shared/wire/popup-options.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import { HeaderList } from './header-list.ts';
import { Device } from '../device/device.ts';
import { Client, isOffline } from '../namespace.ts';
import type { View } from '../view.ts';
import * as call from './call.ts';
import * as commands from './commands.ts';
import * as expand from './expand.ts';
import * as feedback from './feedback.ts';
import * as gestures from './gestures.ts';
import { AppHistory, type HistoryEntry } from './history.ts';
import * as input from './input.ts';
import * as windows from './open.ts';
import * as queue from './queue.ts';
import * as recorder from './recorder.ts';
import * as requirements from './requirements.ts';
import * as touches from './touches.ts';

/**
 * The page's one frame: it takes the server's commands, sends the user's events and knows the open screens. Each command
 * without a target runs the operation here that bears its name; widget families put their popups in place of ours. The work is
 * done in the files beside this one.
 */
export class MainFrame {
  readonly views: View[] = [];
  readonly requireMap = new Map<string, requirements.LoadState>();
  readonly cmdCache: UiCommand[] = [];
  readonly device: Device;
  readonly history: AppHistory;
  readonly head: HeaderList;
  /** Gestures are recognized; some phones can't. */
  hammerEnabled = true;
  readonly addedObjects: globalThis.Element[] = [];
  appStarted = false;
  cmdSeq = 0;
  /** Commands run right now. */
  running = false;
  /** What went wrong in the command that runs now. */
  readonly failures: unknown[] = [];
  readonly windows: Record<string, Window> = Object.create(null);
  /** What the user has opened last. */
  followed: windows.Followed | undefined;
  readonly lastHeadObject: globalThis.Element | null;
  /** Something loads: no command runs. */
  paused = false;
  sid?: string;
  theme: Record<string, unknown> = {};
  /** A style has come, and with it the theme, be it an empty one. */
  hasTheme = false;
  mystyle?: HTMLStyleElement;
  waitingForCookies = false;
  feedbackEnabled = false;
  feedbackClient?: feedback.FeedbackClient;
  /** A feedback popup that waits for the feedback client. */
  showFeedbackPopupOptions?: feedback.PopupRequest;
  /** The call with the other clients of a shared session. */
  rtc?: call.CallWidget;
  /** The element that holds the call's popup once it has been moved. */
  rtcParent?: string;
  readonly touches: touches.TouchState = {};
  gestures?: gestures.GestureManager;
  resizeTimeout?: number;
  /** Ends what the app listens to on the window: a shell that runs apps in its own page outlives them. */
  readonly life = new AbortController();

  constructor() {
    Client.mainFrame?.life.abort(); // a page has one frame: the one before would send every event again
    Client.mainFrame = this;
    this.device = new Device(this);
    this.history = new AppHistory(this);
    this.head = new HeaderList();
    this.attachEvents();
    this.lastHeadObject = document.head.lastElementChild;
    Client.useAnimationFrame = true;
    recorder.detect();
  }

  // ---- Commands from the server ----

  processRequest(list: UiCommand[]): void {
    queue.processRequest(this, list);
  }
  /** Gives commands, and the properties in them, their long names. */
  translate(list: UiCommand[]): void {
    expand.expandCommands(list);
  }
  translateProperties(bag: Record<string, unknown>, names: Record<string, string>): void {
    const full = expand.expandNames(bag, names);
    for (const name of Object.keys(bag)) delete bag[name];
    Object.assign(bag, full);
  }
  purgeCmdCache(incoming: UiCommand[]): void {
    queue.purgeCmdCache(this, incoming);
  }
  processCache(): void {
    queue.processCache(this);
  }
  processCommand(command: UiCommand): void {
    queue.processCommand(this, command);
  }

  // ---- Start ----

  /** Says hello to the server side; with a shell, once its cookies have come. */
  start(): void {
    if (Client.skipStart) return;
    if (isOffline() || this.device.operatingSystem === 'ios') {
      this.waitingForCookies = true;
      this.device.post({ obj: 'device-lscookies', id: 'getCookies', cnt: { mode: 'startWithCookies' } });
    } else this.sendEvents([{ id: 'onStart', content: this.device.getProp() }, { id: 'defineStyle' }]);
  }
  startWithCookies(cookies: Record<string, unknown>): void {
    if (Client.skipStart) return;
    this.waitingForCookies = false;
    this.sendEvents([{ id: 'onStart', content: this.device.getProp(), cookies }, { id: 'defineStyle' }]);
  }

  // ---- Requirements and style ----

  loadRequirements(map: Requirements): boolean {
    return requirements.loadRequirements(this, map);
  }
  processRequirements(): void {
    requirements.processRequirements(this);
  }
  reqComplete(address: string, error?: boolean): void {
    requirements.reqComplete(this, address, error);
  }
  loadScript(address: string): void {
    requirements.loadScript(this, address);
  }
  loadCss(address: string): void {
    requirements.loadCss(this, address);
  }
  loadSvg(address: string): void {
    requirements.loadSvg(this, address);
  }
  loadStyle(content: requirements.StyleContent): void {
    requirements.loadStyle(this, content);
  }
  absStyle2(css: string): string {
    return requirements.absStyle2(css);
  }
  sendAppStart(): void {
    requirements.sendAppStart(this);
  }

  // ---- Views, popups, windows ----

  openView(view: ViewConfig): void {
    commands.openView(this, view);
  }
  closeView({ id }: { id: string }): void {
    Client.eleMap[id]?.['close']();
  }
  activateView({ id }: { id: string }): void {
    Client.eleMap[id]?.['activate']();
  }
  /** Takes a closed view off the list, and drops what would keep its nodes alive. */
  forgetView(view: View): void {
    const place = this.views.indexOf(view);
    if (place >= 0) this.views.splice(place, 1);
    touches.forgetDetached(this.touches);
  }
  alert(text: string): void {
    window.alert(text);
  }
  confirm({ txt, cbId }: commands.Question): void {
    this.answer(cbId, window.confirm(txt));
  }
  prompt({ txt, def, cbId }: commands.Question): void {
    this.answer(cbId, window.prompt(txt, def) ?? undefined);
  }
  popup({ cbId }: { options: PopupOptions; cbId?: string }): void {
    if (cbId) this.answer(cbId);
  }
  closePopup(_cbId?: string): void {}
  /** Answers a popup or an opened window. */
  answer(cbId: string | undefined, res?: unknown): void {
    this.sendEvents([{ id: 'popupBoxReturn', content: { res, cbId } }]);
  }
  setCookie(cookie: commands.CookieCommand): void {
    commands.setCookie(this, cookie);
  }
  open(content: windows.OpenCommand): void {
    windows.open(this, content);
  }
  terminate(): void {
    commands.terminate(this);
  }
  onTerminate(): void {
    commands.onTerminate(this);
  }
  historyPush(entry: HistoryEntry): void {
    commands.historyPush(this, entry);
  }
  historyPop(state: unknown): void {
    this.sendEvents([{ id: 'onHistoryPop', content: state }]);
  }
  /** The user has gone back from the first screen. */
  leave(): void {
    this.history.leave();
  }
  postMessage(msg: unknown, targetWindow?: string, targetOrigin?: string): void {
    commands.postMessage(this, msg, targetWindow, targetOrigin);
  }
  getIP(): void {
    commands.getIP(this);
  }
  /** The shell stops an app that it has started in its own page. */
  removeAddedObjects(): void {
    this.life.abort();
    for (const node of this.addedObjects.splice(0)) node.remove();
  }

  // ---- Events to the server, input of the page ----

  sendEvents(events: UiEvent[]): void {
    input.sendEvents(this, events);
  }
  attachEvents(): void {
    input.attachEvents(this);
  }
  getHammerManager(): gestures.GestureManager {
    return gestures.getHammerManager(this);
  }
  /** Swallows clicks from now until a while after `ms`. */
  preventClick(ms = 0): void {
    touches.preventClick(this.touches, ms);
  }
  isClickPrevented(ms = 250): boolean {
    return touches.isClickPrevented(this.touches, ms);
  }
  registerPreventListener(id: string, callback: () => void): void {
    (this.touches.preventListeners ??= new Map()).set(id, callback);
  }
  unregisterPreventListener(id: string): void {
    this.touches.preventListeners?.delete(id);
  }
  /** A swipe from the screen's edge; a navigation takes it over. */
  edgeGesture(_side: 'left' | 'right'): void {}
  /** A "back" of the user; a widget family takes it over. True when the server side has nothing to answer. */
  goBack(_event: Event): boolean {
    return true;
  }
  /** The view editor takes these two over. */
  isEditing(): boolean {
    return false;
  }
  isPlanning(): boolean {
    return false;
  }
  setDirtyInput(_id: string): void {}
  getDirtyInput(): string | undefined {
    return undefined;
  }

  // ---- Shared sessions, recorder, feedback ----

  setClientProperties(content: call.ClientProperties): void {
    call.setClientProperties(this, content);
  }
  createWebRTC(stream: call.StreamSettings, style?: unknown): void {
    call.createWebRTC(this, stream, style);
  }
  setWebRTCProperties(settings?: { parent?: string }): void {
    call.setWebRTCProperties(this, settings);
  }
  callOwner(peerId: string): void {
    call.callOwner(this, peerId);
  }
  closeGuest(): void {
    call.closeGuest(this);
  }
  closeOwnerRtc(): void {
    call.closeOwnerRtc(this);
  }
  restoreCall(): void {
    call.restoreCall(this);
  }
  setPhDevice(content: { device?: unknown }): void {
    call.setPhDevice(content);
  }
  consoleTest(_content: unknown): void {}
  sendExceptionToTestAuto(_content: unknown): void {}
  getTaggingDataResults(results: unknown): void {
    recorder.getTaggingDataResults(results);
  }
  setTaggingData(data: unknown): void {
    this.sendEvents([{ id: 'saveTaggingData', content: data }]);
  }
  sendMessageToTestAuto(message: unknown): void {
    recorder.sendMessageToTestAuto(message);
  }
  feedbackRequest(): void {
    feedback.feedbackRequest(this);
  }
  isFeedbackEnabledResponse(state: feedback.FeedbackState): void {
    feedback.isFeedbackEnabledResponse(this, state);
  }
  showAddFeedbackPopup(request: feedback.PopupRequest): void {
    feedback.showAddFeedbackPopup(this, request);
  }
  feedbackCommandResponse(response: feedback.FeedbackResponse): void {
    feedback.feedbackCommandResponse(this, response);
  }
}
Object.assign(Client, {
  MainFrame,
  fireProcessCache: queue.fireProcessCache,
  transCmdMap: expand.commands,
  transPropMap: expand.properties,
  transStyleMap: expand.styles,
});
