import type { Waiting } from '../shared/coroutine.ts';
import type { PopupOptions } from '../shared/wire/popup-options.ts';
import type { RequestInfo } from '../shared/wire/request-info.ts';
import type { UiEvent } from '../shared/wire/ui-event.ts';
import { publish } from '../server/core/namespace.ts';
import { Session } from '../server/core/session/session.ts';
import type { Utente } from './documents/utente.ts';
import type { Main } from './navigation/main.ts';
import { setUpSession } from './session-setup.ts';
import { Taps } from './session/taps.ts';

/** The club's session. */
export class ClubSession extends Session {
  /** The member who is logged in. */
  declare Utente: Utente | null;
  /** What comes before the name of an uploaded file in its address. */
  declare PathFiles: string;
  /** The tab with which Home opens. */
  declare TabAttivoHome: number;
  /** The year of the season that is on. */
  declare AnnoIscrizioneAttivo: number;
  /** The votes for videos that a member has a year. */
  declare NumVoti: number;
  /** The file name of the picture for which a photo menu has asked last. */
  declare Avatar: string;
  /** The ready-made picture that was chosen for an event; whoever uses it empties this. */
  declare FotoDefault: string;

  declare taps: Taps;

  override initSession(): void {
    this.taps = new Taps(this);
    setUpSession(this);
  }
  override processStart(events: UiEvent[], request?: RequestInfo, master?: boolean): void {
    this.taps.forget();
    super.processStart(events, request, master);
  }
  override onStart(): void {
    this.main.push('Welcome');
  }
  override defineStyle(): void {
    if (this.styleDefined) return;
    this.styleDefined = true;
    this.sendCommands([{ id: 'loadStyle', cnt: { css: '', svg: [], req: {}, theme: this.theme } }]);
    this.device.sendViewport();
  }

  /** The page that holds all screens. */
  get main(): Main {
    return this.getDefaultInstance('Main') as Main;
  }

  override *popup(options?: PopupOptions): Waiting<any> {
    const answer = super.popup(options);
    const asks = options?.type === 'alert' || options?.type === 'actionsheet';
    if (!asks) return yield* answer;
    const answered = this.taps.asks(Object.keys(this.popupBoxCallback).at(-1));
    try {
      return (yield* answer) as unknown;
    } finally {
      answered();
    }
  }
}
publish('ClubSession', ClubSession);
