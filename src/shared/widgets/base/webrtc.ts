import type { Common } from '../common.ts';

/** The small picture of the own camera over that of the other side. */
export interface LocalVideo {
  /** Percent of the large picture's width, as "25%". */
  width?: string;
  /** "left", "center" or "right", then "top", "center" or "bottom"; "right bottom" when nothing is said. */
  position?: string;
  style?: Record<string, string>;
}

/** A video call between two clients of the app. */
export interface WebRTC extends Common {
  localVideo: LocalVideo;
  sendAudio: boolean;
  sendVideo: boolean;
  /** Set by a screen: whom to call. Reported by the widget: under which id it can be called itself. */
  peerId: string;
  /** Calls that come in are answered at once. */
  autoRespond: boolean;
}
