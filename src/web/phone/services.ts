import type { CommandName } from '../../shared/bridge/plugins.ts';

/**
 * Services of phones that apps may use and the launcher itself does not need. What they give, and how they fail, is the
 * phone's own affair and goes to the apps as it comes. Where a phone lacks one, all that is asked of it fails.
 */

/** Measures something: once, or again and again until the function is called that `watch` gives. */
export interface Sensor<T = unknown, E = unknown> {
  read(options?: unknown): Promise<T>;
  watch(options: unknown, report: (value: T) => void, fail: (error: E) => void): () => void;
}

type Operations<Names extends string> = Readonly<Record<Names, (...values: unknown[]) => Promise<unknown>>>;
type Report = (value: unknown) => void;

export interface Region {
  readonly uuid: string;
  readonly identifier: string;
}

export interface NfcTag {
  id?: number[];
  ndefMessage?: NdefRecord[];
  [field: string]: unknown;
}
export interface NdefRecord {
  /** The type name format: 1 for the types that the NFC Forum has named. */
  tnf: number;
  type: number[];
  id: number[];
  payload: number[];
}

/** The plugin's record of a contact, with its operations. */
export type Contact = Record<string, unknown>;

export interface PhoneServices {
  readonly accelerometer: Sensor;
  readonly backgroundPosition: Operations<
    | 'isLocationEnabled'
    | 'getLocations'
    | 'getValidLocations'
    | 'getLogEntries'
    | 'deleteLocation'
    | 'deleteAllLocations'
  > & {
    /** In place of an earlier configuration. */
    configure(options: unknown, report: Report, fail: Report): void;
    start(): void;
    stop(): void;
    /** The page has done with the reports that have come. */
    finish(): void;
    showAppSettings(): void;
    showLocationSettings(): void;
  };
  /** Those operations that have to do with one region take it. */
  readonly beacons: Operations<CommandName<'beacon'>> & {
    readonly region: (identifier: string, uuid: string, major?: number, minor?: number) => Region;
    /** Each report tells its region. There is one listener in all. */
    readonly listen: (reports: Record<BeaconReport, (report: { region: Region }) => void>) => void;
  };
  readonly bluetooth: {
    /** Some operations report again and again, and some can't fail. */
    run(operation: string, params: unknown, report: Report, fail?: Report): void;
  };
  readonly calendar: Operations<
    | 'listCalendars'
    | 'createCalendar'
    | 'deleteCalendar'
    | 'openCalendar'
    | `${'has' | 'request'}${'Read' | 'Write' | 'ReadWrite'}Permission`
    | 'listEventsInRange'
    | 'findAllEventsInNamedCalendar'
    | `createEvent${'' | 'Interactively'}WithOptions`
    | 'findEventWithOptions'
    | `deleteEvent${'' | 'FromNamedCalendar'}`
    | 'modifyEventWithOptions'
  >;
  readonly codes: { scan(): Promise<{ text: string }> };
  /** An error has the code that tells whether the phone has no compass at all. */
  readonly compass: Sensor<unknown, { code?: number }>;
  readonly contacts: {
    /** The fields that the phone knows, with the names that it has for them. */
    fields(): Readonly<Record<string, string>>;
    create(): Contact;
    find(
      fields: string[],
      options: { filter: string; multiple: boolean; desiredFields?: string[] },
    ): Promise<Contact[]>;
    save(contact: Contact): Promise<unknown>;
    remove(contact: Contact): Promise<unknown>;
    pick(): Promise<Contact | undefined>;
  };
  readonly facebook: Operations<'login' | 'getLoginStatus' | 'logout' | 'showDialog' | 'api'>;
  /** Passwords that the phone gives only to the owner of the finger. */
  readonly fingerprints: Operations<'isAvailable' | 'save' | 'has' | 'delete' | 'verify'>;
  readonly linkedin: Operations<
    'login' | 'logout' | 'getActiveSession' | 'getRequest' | 'postRequest' | 'openProfile'
  >;
  readonly nfc?:
    | (Operations<'enabled' | 'showSettings' | 'beginSession' | 'invalidateSession'> & {
        readonly erase: () => Promise<unknown>;
        readonly write: (records: NdefRecord[]) => Promise<unknown>;
        readonly makeReadOnly: () => Promise<unknown>;
        /** Tells of any tag, of those with a message, or of those with a message of one type, until the end. */
        readonly listen: (
          what: 'tag' | 'ndef' | { mimeType: string },
          report: (event: { type: string; tag?: NfcTag }) => void,
        ) => () => void;
      })
    | undefined;
  readonly position: Sensor<GeolocationPosition, GeolocationPositionError>;
  readonly recognition: Operations<
    | 'isRecognitionAvailable'
    | 'hasPermission'
    | 'requestPermission'
    | 'stopListening'
    | 'getSupportedLanguages'
  > & {
    /** With the option `showPartial` it reports again and again. */
    startListening(options: object, report: Report, fail: Report): void;
  };
  readonly sharing: Operations<'shareWithOptions' | 'shareViaEmail' | 'canShareViaEmail'> & {
    /** Where the list opens on a tablet: "left,top,width,height". */
    readonly placeAt: (place: () => string) => void;
    /** Fails when no app takes addresses of this scheme. */
    readonly findApp: (scheme: string) => Promise<unknown>;
  };
  readonly sms: Operations<'send' | 'hasPermission'>;
  /** An empty text ends what is spoken. */
  readonly voice: { speak(message: unknown): Promise<unknown> };
}

/** What beacons report, by the names that apps know. */
export type BeaconReport =
  | 'StartMonitor'
  | 'Error'
  | 'RegionState'
  | 'BeaconRange'
  | 'EnterRegion'
  | 'ExitRegion';
