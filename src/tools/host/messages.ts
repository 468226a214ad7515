import type { AppFrame } from './app-frame.ts';

/**
 * Hears what the app in the frame tells this page, and whoever has opened or frames it. Any page can open this one: others
 * than those of its own origin are not heard.
 */
export function listen(frame: AppFrame, hear: (message: any) => void): void {
  addEventListener('message', ({ data, source, origin }) => {
    const isApp = source === frame.window;
    const isAround = source === window.opener || source === window.parent;
    if (data && origin === location.origin && (isApp || isAround)) hear(data);
  });
}
