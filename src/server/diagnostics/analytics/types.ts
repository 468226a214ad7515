/** What is collected about the use of an app, in the form of the files that go to the analytics server. */

export interface EventEntry {
  /** The app's own event, or one of the framework's. */
  custom: boolean;
  eventName: string;
  eleId?: string | undefined;
  eleName?: string | undefined;
  eleType?: 'element' | 'page';
  /** The design id of the page that it belongs to. */
  parentViewId?: string | undefined;
  id: string;
  timeStamp: number;
  params: object;
  /** Milliseconds paused since the event before it; of a shown page also before the later events on it. */
  currentIdleTime: number;
  /** Milliseconds paused in the session up to here. */
  totalIdleTime: number;
}

export interface ExceptionEntry {
  id: string;
  timeStamp: number;
  msg: string;
  uncought: boolean;
  stack: string;
}

export interface UserData {
  /** Kept in a cookie. */
  userId: string;
  isNew: boolean;
  language: unknown;
  device: object;
  os: object;
  browser: object;
  screenResolution: string;
  ip?: string | undefined;
}

/** What a session has collected and not saved yet; a file has the same fields. */
export interface SessionStats {
  events: EventEntry[];
  exceptions: ExceptionEntry[];
  appId?: string | undefined;
  buildId?: string | undefined;
  buildName?: string | undefined;
  sessionId: string;
  userData?: UserData;
  startTimeStamp?: number;
  sessionType?: 'user' | 'sync' | 'rest';
  endTimeStamp?: number;
}
