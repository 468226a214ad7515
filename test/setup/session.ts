import type { UiCommand } from '../../src/shared/wire/ui-command.ts';
import type { FromApp, ToApp } from '../../src/shared/wire/parent-message.ts';
import type { UiEvent } from '../../src/shared/wire/ui-event.ts';
import { setHost } from '../../src/server/core/host.ts';
import { handleMessage, startServerApp } from '../../src/server/core/process/start.ts';
import { state } from '../../src/server/core/process/state.ts';
import type { Session } from '../../src/server/core/session/session.ts';
import '../../src/server/device/register.ts';

let count = 0;

/** What the app process has sent to its parent. */
export const sent: FromApp[] = [];

/** Lets everything run that is planned for the next turns. */
export async function turns(number = 3): Promise<void> {
  for (let i = 0; i < number; i++) await new Promise((done) => setImmediate(done));
}

/** Makes this test file the host of an app process to which strangers connect. */
export function startProcess(sender: 'ide' | 'master' = 'master'): void {
  setHost({ mode: 'process', send: (message) => void sent.push(message), exit() {}, install() {} });
  startServerApp();
  const place = { appid: 'club', url: 'http://club.test', name: 'club', online: true, path: '/apps/club' };
  handleMessage({ type: 'initApp', sender, publicUrl: '', ...place });
}

/** A browser of a session, without a browser. */
export class FakeClient {
  readonly sid: string;
  readonly cid: string;

  constructor(sid = `s${++count}`, cid = `c${++count}`) {
    this.sid = sid;
    this.cid = cid;
  }

  get session(): Session {
    return state.sessionMap[this.sid]!;
  }

  /** Sends events and gives the commands that come of them. */
  async send(...content: UiEvent[]): Promise<UiCommand[]> {
    const before = sent.length;
    handleMessage({ type: 'appmsg', sid: this.sid, cid: this.cid, content } as ToApp);
    await turns();
    return this.commandsSince(before);
  }

  start(): Promise<UiCommand[]> {
    return this.send({ id: 'onStart', content: { language: 'it-IT' } }, { id: 'defineStyle' });
  }

  /** The commands that have reached this client since a place in what was sent. */
  commandsSince(place: number): UiCommand[] {
    return sent
      .slice(place)
      .flatMap((message) =>
        message.type === 'pr' && message.sid === this.sid && (!message.cide || message.cidr === this.cid)
          ? message.content
          : [],
      );
  }
}
