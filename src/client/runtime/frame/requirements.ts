import type { Requirement, Requirements } from '../../../shared/wire/element-config.ts';
import { abs, absStyle } from '../addresses.ts';
import { Client } from '../namespace.ts';
import type { MainFrame } from './main-frame.ts';
import { fireProcessCache } from './queue.ts';

/**
 * Scripts, style sheets and symbols that screens need. While something loads, the command queue stands still; then the
 * command that asked for it runs again.
 */

/** Waiting as its type, loading, loaded but silent until it calls back, or done with or without success. */
export type LoadState = 'jc' | 'cs' | 'fo' | 'svg' | 'loading' | 'callback' | 'complete';

/** How long a library may take to call back before the app goes on without it. */
const patience = 15_000;

/** A phone's line loses a request now and then: a file counts as missing when so many have failed, so many milliseconds apart. */
const attempts = 3;
const pause = 1000;

const loaders: Record<Requirement['type'], (frame: MainFrame, address: string) => void> = {
  jc: (frame, address) => frame.loadScript(address),
  cs: (frame, address) => frame.loadCss(address),
  fo: (frame, address) => frame.loadCss(address),
  svg: (frame, address) => frame.loadSvg(address),
};

/** True when everything was asked for before; otherwise the queue stands still until it has come. */
export function loadRequirements(frame: MainFrame, map: Requirements = {}): boolean {
  let complete = true;
  for (const [address, { type }] of Object.entries(map)) {
    if (frame.requireMap.has(address) || !Object.hasOwn(loaders, type)) continue;
    frame.requireMap.set(address, type);
    frame.paused = true;
    complete = false;
  }
  frame.processRequirements();
  return complete;
}

interface Requiring {
  req?: Requirements;
  child?: Requiring;
  children?: Requiring[];
  elements?: Requiring[];
}

/** All that a definition needs, down to its last subview: nothing of it is built before everything is there. */
export function requirementsOf(definition: object, found: Requirements = {}): Requirements {
  const { req, child, children, elements } = definition as Requiring;
  if (req) Object.assign(found, req);
  if (child) requirementsOf(child, found);
  for (const one of children ?? elements ?? []) requirementsOf(one, found);
  return found;
}

/** Starts the next load; one runs at a time. */
export function processRequirements(frame: MainFrame): void {
  const states = [...frame.requireMap];
  if (states.some(([, state]) => state === 'loading')) return;
  const next = states.find(([, state]) => Object.hasOwn(loaders, state));
  if (!next) return;
  const [address, type] = next;
  frame.requireMap.set(address, 'loading');
  loaders[type as Requirement['type']](frame, address);
}

export function reqComplete(frame: MainFrame, address: string, error?: boolean): void {
  const { requireMap } = frame;
  if (error) {
    const from = "its address comes from the screen's requirements and the theme";
    frame.failures.push(new Error(`${address} did not load: ${from}`)); // it is told with the next command
  }
  if (address === 'callback') {
    for (const [waiting, state] of requireMap) {
      if ((state === 'loading' || state === 'callback') && waiting.includes('callback')) {
        requireMap.set(waiting, 'complete');
      }
    }
  } else if (!error && requireMap.get(address) === 'loading' && address.includes('callback')) {
    requireMap.set(address, 'callback');
    setTimeout(() => {
      if (requireMap.get(address) === 'callback') frame.reqComplete(address, true);
    }, patience);
  } else requireMap.set(address, 'complete');

  if ([...requireMap.values()].some((state) => state !== 'complete')) return frame.processRequirements();
  frame.paused = false;
  if (Client.useAnimationFrame) fireProcessCache();
  else frame.processCache();
}

/** Asks for a file until it comes, but not for ever: the app then goes on without it. */
function load(frame: MainFrame, address: string, ask: () => Promise<void>, attempt = 1): void {
  ask().then(
    () => frame.reqComplete(address),
    () => {
      if (attempt === attempts) frame.reqComplete(address, true);
      else setTimeout(() => load(frame, address, ask, attempt + 1), pause);
    },
  );
}

export function loadScript(frame: MainFrame, address: string): void {
  load(frame, address, () => {
    const script = document.createElement('script');
    script.src = fileOf(address, '.js');
    document.body.append(script);
    return arrivalOf(frame, script);
  });
}

/** Required sheets stand before the app's own, which may override them. */
export function loadCss(frame: MainFrame, address: string): void {
  load(frame, address, () => {
    const link = document.createElement('link');
    link.rel = 'stylesheet';
    link.href = fileOf(address, '.css');
    if (frame.lastHeadObject?.isConnected) frame.lastHeadObject.after(link);
    else document.head.prepend(link);
    return arrivalOf(frame, link);
  });
}

function arrivalOf(frame: MainFrame, node: HTMLScriptElement | HTMLLinkElement): Promise<void> {
  frame.addedObjects.push(node);
  return new Promise((resolve, reject) => {
    node.onload = () => resolve();
    node.onerror = () => {
      node.remove();
      reject(new Error('It did not load'));
    };
  });
}

/** The page names the version of the app's files in the address of this script, so that browsers keep them until the next. */
const version = new URL((document.currentScript as HTMLScriptElement | null)?.src || 'about:blank').search;

/** Addresses name files of the app, mostly without their ending; those of other places stay as they are. */
function fileOf(address: string, ending: string): string {
  if (address.includes('://')) return abs(address);
  const file = /\.\w+($|\?)/.test(address) ? address : address + ending;
  return abs(file.includes('?') ? file : file + version);
}

export function loadSvg(frame: MainFrame, address: string): void {
  load(frame, address, async () => {
    const response = await fetch(fileOf(address, '.svg'));
    if (!response.ok) throw new Error(`Status ${response.status}`);
    addSymbols(frame, await response.text());
  });
}

/** Puts a file of symbols at the top of the page, where the icons find them. */
function addSymbols(frame: MainFrame, markup: string): void {
  const svg = new DOMParser().parseFromString(markup, 'text/html').querySelector('svg');
  if (!svg) return;
  document.body.prepend(svg);
  frame.addedObjects.push(svg);
}

export interface StyleContent {
  css: string;
  svg: string[];
  req: Requirements;
  theme?: Record<string, unknown>;
}

export function loadStyle(frame: MainFrame, content: StyleContent): void {
  if (!frame.loadRequirements(content.req)) return;
  if (content.css) {
    const style = document.createElement('style');
    style.textContent = Client.resourceHome ? absStyle2(content.css) : content.css;
    if (frame.mystyle) {
      frame.mystyle.remove();
      frame.addedObjects.splice(frame.addedObjects.indexOf(frame.mystyle), 1);
    }
    document.head.append(style);
    frame.addedObjects.push(style);
    frame.mystyle = style;
  }
  for (const markup of content.svg ?? []) addSymbols(frame, markup);
  frame.theme = content.theme ?? {};
  frame.hasTheme = true;
}

/** Makes the references of a style text absolute, for an app that runs in the shell's page. */
export const absStyle2 = (css: string): string =>
  css.replace(/url\('.*?'\)/gs, (reference) => absStyle(reference));

/** Tells the shell once the first screen stands and nothing waits any more. */
export function sendAppStart(frame: MainFrame): void {
  if (frame.appStarted) return;
  setTimeout(() => {
    if (frame.appStarted) return;
    if (frame.cmdCache.length) {
      frame.processCache();
      frame.sendAppStart();
      return;
    }
    frame.appStarted = true;
    frame.device.post({ viewmsg: 'appStarted', params: { sid: frame.sid } });
  }, 100);
}
