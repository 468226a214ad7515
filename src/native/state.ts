import { config, type LauncherConfig } from './config.ts';

/** The console account's profile. Other fields travel along unread. */
export interface Profile {
  username?: string;
  /** The account's token. It is never logged, nor stored outside the phone's key store. */
  autk?: string;
  apps?: unknown[];
  developerMode?: boolean;
}

/** What many parts of the launcher read. */
export const state = {
  config: config as LauncherConfig,
  isOffline: false,
  /** iPhones show apps in their older web view, which reaches files by itself. */
  UIWebView: false,
  /** The page of the launcher that is on screen. */
  page: 'main',
  profileData: undefined as Profile | undefined,
  /** The launcher is connected to the design environment, which previews apps on it. */
  isPreviewing: false,
};

export function getMobileOperatingSystem(): 'iOS' | 'Android' | 'unknown' {
  const agent = navigator.userAgent || navigator.vendor;
  if (/ipad|iphone|ipod/i.test(agent)) return 'iOS';
  return /android/i.test(agent) ? 'Android' : 'unknown';
}
export const isIOS = (): boolean => getMobileOperatingSystem() === 'iOS';
