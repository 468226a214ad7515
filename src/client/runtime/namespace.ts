import type { UiCommand } from '../../shared/wire/ui-command.ts';
import type { UiEvent } from '../../shared/wire/ui-event.ts';
import type { Element, Parent, WidgetDefinition } from './element/element.ts';
import type { MainFrame } from './frame/main-frame.ts';
import type { View } from './view.ts';

export type WidgetClass = new (definition: WidgetDefinition, parent: Parent, view: View) => Element;

/** What carries events to the server side: a socket, or the other half of the page. */
export interface Channel {
  send(sender: unknown, messages: UiEvent[] | UiCommand[], cid?: string | null): void;
}

/** Anything that commands address by its id. */
export interface Addressed {
  id: string;
  [operation: string]: any;
}

/**
 * What the page knows as `Client`: the shared state, and every widget class under its name. Pages around the app set
 * some of it before the start, and outside libraries call back through it.
 */
export interface ClientNamespace {
  eleMap: Record<string, Addressed>;
  mainFrame: MainFrame;
  /** Six random digits that mark this client's own changes. */
  id: string;
  proxy?: Channel | undefined;
  socket?: unknown;
  /** The app is ending; a lost connection means nothing any more. */
  terminating?: boolean;
  /** Whoever set it sends "onStart" itself. */
  skipStart?: boolean;
  useAnimationFrame?: boolean;
  isTestAuto?: boolean;
  rafId?: number | undefined;
  /** Writes every command to the console, when it comes and when it runs, and every event. */
  logcmd?: boolean;
  clientRole?: string;
  clientType?: string;

  // An app that the shell has started in its own page:
  resourceName?: string;
  resourceOrigin?: string;
  resourceHive?: string;
  resourceHome?: string;
  resourceQuery?: string;
  appVersion?: string;

  /** The channel of an app with both sides in one page; its presence says that the app is offline. */
  Proxy?: {
    session?: unknown;
    stopApplication(): void;
    takeFiles(query: Readonly<Record<string, string>>, form: FormData): Promise<string>;
  };
  [name: string]: unknown;
}

export const Client = { eleMap: {} } as unknown as ClientNamespace;

const widgets = new Map<string, WidgetClass>();

/** Makes widgets known by name: to definitions, and to pages around the app. */
export function publish(classes: Record<string, WidgetClass>): void {
  for (const [name, widget] of Object.entries(classes)) widgets.set(name, widget);
  Object.assign(Client, classes);
}

/** The widget class of that name. Names come from outside, so only published ones count. */
export const widgetClass = (name: string): WidgetClass | undefined => widgets.get(name);

/** True in a page that holds both sides. */
export const isOffline = (): boolean => Boolean(Client.Proxy);

/** The page's node that holds the app. */
export const appContainer = (): HTMLElement => document.getElementById('app-ui')!;
