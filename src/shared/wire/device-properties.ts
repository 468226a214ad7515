/**
 * What a client runs on. The client sends it with its start and whenever it changes; the shell adds the phone's own
 * values. The server side merges all of it, key by key, into the session's device object.
 */
export interface DeviceProperties {
  userAgent?: string;
  /** Browser name and version in one, as "chrome120". */
  ua?: string;
  screenWidth?: number;
  screenHeight?: number;
  clientWidth?: number;
  clientHeight?: number;
  language?: string;
  platform?: string;
  deviceType?: 'smartphone' | 'tablet' | 'desktop';
  _isMobile?: boolean;
  _isInsideShell?: boolean;
  deviceOrientation?: 'vertical' | 'horizontal';
  browserName?: string;
  browserVersion?: string | number;
  operatingSystem?: string;
  operatingSystemVersion?: string;
  timeZone?: string;
  isPreview?: boolean;
  launcherID?: string;
  launcherName?: string;
  [property: string]: unknown;
}
