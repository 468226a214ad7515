import type { ElementConfig, Insertion, ViewConfig } from '../../src/shared/wire/element-config.ts';
import type { RowDataUpdate, RowValues } from '../../src/shared/wire/row-data.ts';
import type { UiCommand } from '../../src/shared/wire/ui-command.ts';
import { applyRows } from '../../src/client/ui/rows.ts';
import type { Session } from '../../src/server/core/session/session.ts';
import { Observer } from '../../src/server/core/ui/observe/observer.ts';
import { FakeClient, sent, turns } from '../setup/session.ts';

/** An element as a client has it. */
export interface Shown {
  id: string;
  children: Shown[];
  /** Of a widget that shows all rows of a data map. */
  rows?: RowValues[];
  [property: string]: any;
}

/** A client that keeps what it is told, so that a test sees what its user would see. */
export class Spectator extends FakeClient {
  declare readonly elements: Map<string, Shown>;
  /** The commands since the last look. */
  declare news: UiCommand[];
  declare private place: number;

  constructor(sid?: string, cid?: string) {
    super(sid, cid);
    Object.assign(this, { elements: new Map(), news: [], place: sent.length });
  }

  /** Waits until the server side has nothing left to do. */
  async settle(): Promise<this> {
    this.news = [];
    Observer.markObservers(); // as after a request: it may have been the test that has changed something
    for (let quiet = 0; quiet < 4; quiet++) {
      await turns(2);
      const commands = this.commandsSince(this.place);
      this.place = sent.length;
      if (commands.length) quiet = 0;
      this.news.push(...commands);
      for (const command of commands) this.take(command);
    }
    return this;
  }

  /** Runs code of the app and takes what comes of it. */
  async after(code: (session: Session) => unknown): Promise<UiCommand[]> {
    await this.settle();
    code(this.session);
    await this.settle();
    return this.news;
  }

  /** Ends the session. So a test can have thousands of them. */
  async end(): Promise<void> {
    this.session.terminate();
    await turns();
    sent.length = 0;
  }

  named(name: string): Shown[] {
    const found: Shown[] = [];
    const visit = (element: Shown): void => {
      if (element['n'] === name) found.push(element);
      element.children.forEach(visit);
    };
    this.elements.get('')?.children.forEach(visit);
    return found;
  }

  /** The texts inside an element, in their order, without what is hidden. */
  texts(element: Shown): string[] {
    if (element['d'] === false) return [];
    const own = element['t'] ?? element['v'];
    return [
      ...(own === undefined || own === null ? [] : [String(own)]),
      ...(element.rows ?? []).flat().map(String),
      ...element.children.flatMap((child) => this.texts(child)),
    ];
  }

  private take({ obj, id, cnt }: UiCommand): void {
    if (id === 'ov') {
      const { id: view, elements } = cnt as ViewConfig;
      this.elements.clear();
      const root: Shown = { id: view, children: elements.map((child) => this.keep(child)) };
      this.elements.set('', root).set(view, root);
    }
    const element = this.elements.get(obj ?? '');
    if (!element || !obj) return;
    if (id === 'ue') {
      Object.assign(element, cnt);
      const { data } = cnt as { data?: RowDataUpdate };
      if (data) element.rows = applyRows(element.rows ?? [], data);
    }
    if (id === 'setRownum') element['rn'] = cnt;
    else if (id === 'rc') {
      const gone = typeof cnt === 'string' ? cnt : (cnt as { id: string }).id;
      element.children = element.children.filter((child) => child.id !== gone);
      this.elements.delete(gone);
    } else if (id === 'ib') {
      const { child, sib } = cnt as Insertion;
      const place = element.children.findIndex((one) => one.id === sib);
      element.children.splice(place < 0 ? element.children.length : place, 0, this.keep(child));
    }
  }

  private keep(config: ElementConfig | ViewConfig): Shown {
    const { elements, ...properties } = config as ElementConfig & Partial<ViewConfig>;
    const children = properties.children ?? elements ?? []; // a screen within the screen has the latter
    const element = { ...properties, children: children.map((child) => this.keep(child)) };
    this.elements.set(config.id, element);
    return element;
  }
}
