import type { Common } from '../common.ts';

export interface Image extends Common {
  src: string;
  /** "lazy" in lists of very many: browsers then load the image when it comes into sight. */
  loading: 'eager' | 'lazy';
  /** What the image shows, for whoever can't see it. */
  alt: string;
  title: string;
  /** Px; told by a screen that listens to "onLoad", like the natural size. The empty text changes nothing. */
  width: number | string;
  height: number | string;
  readonly naturalWidth: number;
  readonly naturalHeight: number;
}

/** A page inside the screen. */
export interface Iframe extends Common {
  src: string;
  title: string;
  width: number | string;
  height: number | string;
}

export interface Video extends Common {
  src: string;
  /** The image that shows before the start. */
  poster: string;
  /** Starts and stops the video, and tells what the user does. */
  playing: boolean;
  /** Seconds; the user's jumps are told. */
  seekTime: number;
  /** Between 0 and 1. */
  volume: number;
  muted: boolean;
  controls: boolean;
  autoplay: boolean;
  loop: boolean;
}
