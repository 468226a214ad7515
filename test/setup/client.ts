import type { ElementConfig, ViewConfig } from '../../src/shared/wire/element-config.ts';
import type { UiCommand } from '../../src/shared/wire/ui-command.ts';
import type { UiEvent } from '../../src/shared/wire/ui-event.ts';
import type { Element } from '../../src/client/runtime/element/element.ts';
import { MainFrame } from '../../src/client/runtime/frame/main-frame.ts';
import { Client } from '../../src/client/runtime/namespace.ts';
import '../../src/client/base/index.ts';

/** A client in a test's page. What it would send to the server is kept. */
export class FakeServer {
  readonly frame: MainFrame;
  /** The arrays of events, as they were sent. */
  readonly received: UiEvent[][] = [];

  constructor() {
    // What the former client's widgets have put off would run in this one.
    for (const view of [...(Client.mainFrame?.views ?? [])]) view.close();
    document.body.innerHTML = '<div id="app-ui"></div>';
    Client.eleMap = {};
    this.frame = new MainFrame();
    Client.useAnimationFrame = false; // commands run when they come
    Client.id = '123456';
    Client.proxy = { send: (_, events) => void this.received.push(events as UiEvent[]) };
  }

  /** Sends commands to the client. */
  send(...commands: UiCommand[]): void {
    this.frame.processRequest(commands);
  }

  /** Opens a screen that holds these elements. */
  open(...elements: ElementConfig[]): void {
    const view: ViewConfig = { id: 'view', type: 'view', req: {}, elements };
    this.send({ id: 'openView', cnt: view });
  }

  /** The events since the last call, in one list. */
  events(): UiEvent[] {
    return this.received.splice(0).flat();
  }
}

export const elementOf = (id: string): Element => Client.eleMap[id] as unknown as Element;
export const nodeOf = <N extends HTMLElement>(id: string): N => elementOf(id).domObj as N;
