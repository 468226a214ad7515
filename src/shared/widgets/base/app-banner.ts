import type { Common } from '../common.ts';

/** Further settings of the banner. */
export interface BannerOptions {
  title?: string;
  author?: string;
  /** By platform. */
  price?: Record<string, string>;
  icon?: string;
  button?: string;
  /** "ios" or "android": shows that one's banner everywhere. */
  force?: string;
  /** Days for which the banner stays away once it was closed, or its button pressed; -1 for none. */
  daysHidden?: number;
  daysReminder?: number;
}

/** Invites the visitors of phone browsers to the native app. What is set once can't be taken away again. */
export interface AppBanner extends Pick<Common, 'visible'> {
  itunesAppId: string;
  gplayAppId: string;
  /** The deep link into the app, in its own scheme. */
  argument: string;
  title: string;
  author: string;
  price: string;
  icon: string;
  button: string;
  force: string;
  options: BannerOptions;
}
