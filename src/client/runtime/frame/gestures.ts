import Hammer from 'hammerjs';
import type { GestureEvent } from '../element/events.ts';
import { appContainer } from '../namespace.ts';
import type { MainFrame } from './main-frame.ts';

/** The gestures of the whole page go through one recognizer. */

export type GestureKind = 'Tap' | 'Press' | 'Swipe' | 'Pan' | 'Pinch' | 'Rotate';

/** The recognizer of gestures, as far as widgets use it. */
export interface GestureManager {
  get(name: string): unknown;
  add(kind: GestureKind, options: Record<string, unknown>): void;
  on(name: string, listener: (event: GestureEvent) => void): void;
  off(name: string, listener?: (event: GestureEvent) => void): void;
}

const inert: GestureManager = { get: () => undefined, add() {}, on() {}, off() {} };

/** The page's one manager of gestures, made when the first widget asks. */
export function getHammerManager(frame: MainFrame): GestureManager {
  if (frame.gestures) return frame.gestures;
  const { operatingSystem, operatingSystemVersion } = frame.device;
  if (operatingSystem === 'ios' && operatingSystemVersion.trim() === '9.2') {
    frame.hammerEnabled = false;
    return (frame.gestures = inert);
  }
  const manager = new Hammer.Manager(appContainer(), {
    inputClass: Hammer.TouchMouseInput, // pointer events end where a list begins to scroll
    touchAction: 'auto', // scrolling stays the page's own
    cssProps: {}, // and texts can be selected
  });
  return (frame.gestures = {
    get: (name) => manager.get(name) ?? undefined,
    add: (kind, options) => {
      const recognizer = new Hammer[kind](options);
      // Or else the first that sees its gesture, most often a pan, keeps it from the others.
      for (const other of manager.recognizers) recognizer.recognizeWith(other);
      manager.add(recognizer);
    },
    on: (name, listener) => manager.on(name, listener),
    off: (name, listener) => manager.off(name, listener),
  });
}

/** Two fingers down end an app that the shell runs, but not the shell's own first app. */
export function addExitSwipe(frame: MainFrame): void {
  const manager = frame.getHammerManager();
  manager.add('Swipe', { event: 'exitswipe', pointers: 2, direction: 16, threshold: 10, velocity: 0.3 });
  manager.on('exitswipe', () => {
    if (!frame.device.rootApp) frame.terminate();
  });
}
