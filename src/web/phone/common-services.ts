import type { DirectoryEntry, FileEntry } from '../files/entries.ts';

/** What the phone does for the people who hold it. The launcher itself needs none of these, its bridges do. */
export interface CommonServices {
  readonly browser: {
    /** Shows a page over the launcher, or with "_system" in the phone's own browser or another app. */
    open(url: string, target: '_blank' | '_system', options: string): { close(): void };
  };
  readonly camera: {
    /**
     * Gives a file of the launcher's own, which may be moved. It fails with what the phone says, also when the user takes no
     * picture.
     */
    getPicture(options: CameraOptions): Promise<FileEntry>;
    /** Takes what the screen shows. The quality goes from 1 to 100. */
    getScreenshot(format: 'jpg' | 'png', quality: number): Promise<FileEntry>;
  };
  readonly clipboard: {
    copy(text: string): void;
    paste(): Promise<string>;
  };
  readonly gallery: {
    /** Copies a picture to the photos of the phone's owner. */
    save(picture: FileEntry | string): Promise<void>;
  };
  /** Phones can be felt in different ways, and each has only its own. */
  readonly haptics: {
    readonly iPhone?: ((effect: IPhoneEffect, options?: object) => void) | undefined;
    readonly android?: ((effect: AndroidEffect) => void) | undefined;
  };
  readonly keyboard: {
    hide(): void;
    /** The bar that an iPhone shows above its keyboard. */
    hideAccessoryBar(hide: boolean): void;
    /** Keeps the web view from scrolling while the keyboard is open. */
    disableScroll(disable: boolean): void;
    watch(onShow: (height: number) => void, onHide: () => void): void;
  };
  /** Notifications that apps make themselves, now or for later. */
  readonly notifications?:
    | {
        hasPermission(): Promise<boolean>;
        run(command: NotificationCommand, notification?: unknown): void;
        on(event: 'click' | 'trigger', listener: (notification: object, state: AppState) => void): void;
      }
    | undefined;
  readonly pdf: Record<'fromData' | 'fromURL', (source: string, options: object) => Promise<unknown>>;
  /** Notifications that a server sends. */
  readonly push?: { register(senderId: string, listeners: PushListeners): PushRegistration } | undefined;
  readonly viewer: {
    /** Where the phone's other apps may read documents. */
    folder(): Promise<DirectoryEntry>;
    /** Opens a document in the app that the phone has for its type. */
    open(document: FileEntry | string, type: string): Promise<void>;
  };
}

export interface CameraOptions {
  sourceType?: 'camera' | 'photolibrary' | 'savedphotoalbum';
  cameraDirection?: 'back' | 'front';
  targetWidth?: number;
  targetHeight?: number;
  correctOrientation?: boolean;
  /** From 1 to 100. */
  quality?: number;
  /** What else the phone knows. */
  [option: string]: unknown;
}

export type IPhoneEffect =
  | 'notification'
  | 'impact'
  | 'selection'
  | 'gestureSelectionStart'
  | 'gestureSelectionChanged'
  | 'gestureSelectionEnd'
  | 'weakBoom'
  | 'strongBoom'
  | 'burst';
export type AndroidEffect = 'click' | 'VIRTUAL_KEY' | 'LONG_PRESS' | 'KEYBOARD_TAP';

/** Where the launcher was when something happened. */
export type AppState = 'foreground' | 'background';

export type NotificationCommand = 'schedule' | 'update' | 'clear' | 'clearAll' | 'cancel' | 'cancelAll';

export interface Push {
  message?: string;
  title?: string;
  additionalData?: { foreground?: boolean; payload?: unknown; notId?: unknown };
}
export interface PushListeners {
  onRegistration: (id: string) => void;
  onPush: (push: Push) => void;
  onError: (error: { message?: string }) => void;
}
export interface PushRegistration {
  /** An iPhone lets the launcher work on a push in the background until this, though not for long. */
  finish(notId: unknown): void;
  setBadge(count: number): void;
  getBadge(): Promise<number>;
}
