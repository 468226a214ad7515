import { run, type Waiting } from '../../../shared/coroutine.ts';
import { failureText } from '../../../shared/failure-text.ts';
import { isOffline } from '../../core/host.ts';
import { ownName } from '../../core/kind.ts';
import { publish } from '../../core/namespace.ts';
import { log } from '../../core/process/log.ts';
import { state } from '../../core/process/state.ts';
import type { Feedback as Service } from '../../core/services.ts';
import type { Session } from '../../core/session/session.ts';
import { processFiles } from '../process.ts';
import { ItemTypeMap } from '../trace/types.ts';
import { buildOf, fieldsOf, InvalidCommand, readCommand, type Fields } from './commands.ts';
import { execute, StatementFailure } from './tickets.ts';

/** What is used of the phone's camera. */
interface Camera {
  onUpload?: unknown;
  onProgress?: unknown;
  onTransfer?: unknown;
  getScreenshot?(options: { upload: { url?: string; cmd: string } }): void;
}

interface Transfer {
  responseText?: string;
  error?: unknown;
}

/** Several apps may share the database, and not every build names its app. */
const ownInfo = (): object => ({ id: state.id, appName: state.name, ...state.info });

/** Tickets about the app from its users and testers. Until the app switches that on, nobody reads or leaves any. */
export class Feedback implements Service {
  readonly app: Session;
  private isOn = false;
  private address = '';

  constructor(app: Session) {
    this.app = app;
  }

  get enabled(): boolean {
    return this.isOn;
  }
  set enabled(on: boolean) {
    const isNews = on && !this.isOn;
    this.isOn = Boolean(on);
    if (isNews) this.app.isFeedbackEnabled();
  }

  /** Where an app whose server side runs in a page sends its commands. */
  get serverUrl(): string {
    return this.address;
  }
  set serverUrl(address: string) {
    const isNews = this.isOn && address !== this.address;
    this.address = address;
    if (isNews) this.app.isFeedbackEnabled();
  }

  /** Opens the popup for a new ticket; the options are its texts and styles. */
  newFeedback(opt?: object): void {
    this.app.sendCommands([{ id: 'showAddFeedbackPopup', cnt: { opt, serverUrl: this.address } }]);
  }

  /** Runs a command and answers it. */
  command(request: unknown): void {
    const command = this.prepareFeedbackData(fieldsOf(request));
    const { op, fromApp, list, offline } = command;
    if (isOffline()) {
      run(this.forward(command), (answer, error) =>
        this.tell({ op, ...(error ? { err: failureText(error) } : answer), fromApp, list }),
      );
      return;
    }
    const isRequest = Boolean(offline || this.app.responseDue);
    run(this.execFeedbackQuery(command), (res, error) => {
      const outcome = error ? { err: this.failure(error) } : { res };
      if (isRequest) this.app.sendResponse(error ? 500 : 200, { op, ...outcome });
      else this.tell({ op, fromApp, list, ...outcome });
    });
  }

  private tell(cnt: Fields): void {
    this.app.sendCommands([{ id: 'feedbackCommandResponse', cnt }]);
  }

  /** Puts design ids in the place of the client's: they are the same in every session. */
  private prepareFeedbackData(request: Fields): Fields {
    const { eleMap } = this.app;
    const command = { ...request };
    const screen = eleMap[String(request['viewId'])];
    if (screen) command['viewFilter'] = screen['pid'];
    if (request['op'] !== 'addticket') return command;

    const source = fieldsOf(JSON.parse(String(request['sourceObj'])));
    const view = eleMap[String(source['viewId'])];
    if (view) Object.assign(source, { viewId: view['pid'], viewName: ownName(view) || view['className'] });
    const marked = eleMap[String(source['markerObjId'])];
    if (marked) source['markerObjId'] = marked['pid'];
    return { ...command, sourceObj: JSON.stringify(source) };
  }

  private *forward(command: Fields): Waiting<Fields> {
    if (!this.address) throw new Error('server url missing');
    const { error, body } = yield* processFiles()!
      .url(`${this.address}?mode=rest&msgType=feedback`)
      .post({
        body: JSON.stringify({ ...command, appinfo: state.info, offline: true }),
        headers: { 'Content-Type': 'application/json' },
      });
    if (error) throw error;
    try {
      return fieldsOf(JSON.parse(String(body)));
    } catch (cause) {
      throw new Error("The feedback server's answer can't be read", { cause });
    }
  }

  private *execFeedbackQuery(request: Fields): Waiting<unknown> {
    const { app } = this;
    if (!this.enabled) throw new InvalidCommand('Feedback service not enabled');
    const command = readCommand(request);
    if (!command) return 'OK';
    const format = request['offline'] ? 'MOB' : app.device.isInShell ? 'ONL' : 'SRV';
    const result = yield* execute(command, buildOf(request['appinfo'] ?? ownInfo(), format));
    if (command.op === 'addticket') return { fid: result, idx: request['idx'] };
    return typeof result === 'string' ? result : JSON.stringify(result.map((row) => this.shown(row)));
  }

  /** A ticket with the client's id of its marked element, where the session shows that. */
  private shown(row: Fields): Fields {
    const source = fieldsOf(row['sourceobject']);
    const [marked] = source['markerObjId'] ? this.app.getElementsByPid(String(source['markerObjId'])) : [];
    return marked ? { ...row, sourceobject: { ...source, markerObjId: marked.id } } : row;
  }

  /** What the sender hears of a failure. How the database is built is not for strangers: that stays here. */
  private failure(error: unknown): unknown {
    if (error instanceof InvalidCommand) return error.message;
    const text = `Feedback query error: ${failureText(error)}`;
    const statement = error instanceof StatementFailure ? error : undefined;
    log('WARN', text, `App.Session.${statement?.step ?? 'execFeedbackQuery'}`);
    const trace = this.app.dttobj;
    const item = trace.addItem('', ItemTypeMap.WARNING, 'Warning');
    trace.addItemParam('message', statement ? `${text} (${statement.sql})` : text, item);
    return { err: 'The feedback server has a problem' };
  }

  /** Takes a picture of the phone's screen for a new ticket, uploads it and adds the ticket. */
  screenshot(content: unknown): void {
    const { feedback, op } = fieldsOf(content);
    const tell = (failure: unknown): void => this.tell({ op, fromApp: true, err: { err: failure } });
    const camera = this.app.device.camera as unknown as Camera | undefined;
    if (!camera?.getScreenshot) return tell('There is no camera');
    if (isOffline() && !this.address) return tell('server url missing');
    const { onUpload, onProgress, onTransfer } = camera;
    camera.onUpload = camera.onProgress = () => {};
    camera.onTransfer = ({ responseText, error }: Transfer) => {
      Object.assign(camera, { onUpload, onProgress, onTransfer });
      if (error) return tell(error);
      const ticket = { ...fieldsOf(feedback) };
      try {
        const [file] = JSON.parse(responseText!) as { _publicUrl: string }[];
        ticket['screenshot'] = file!._publicUrl;
      } catch (failure) {
        tell(failureText(failure));
      }
      this.app.feedbackCommand(ticket);
    };
    // An address of the client's could be anybody's. Without one the app's own server gets the picture.
    const upload = { cmd: 'msgType=feedback-screenshot', ...(isOffline() && { url: this.address }) };
    camera.getScreenshot({ upload });
  }
}
publish('Feedback', Feedback);
