/**
 * What an app and the phone's shell tell each other: as window messages where a shell hosts the app, as calls where the
 * emulator stands in for it.
 */

/** A request of the app for one of the phone's plugins. */
export interface DeviceCommand {
  /** "device-" and the plugin's key. */
  obj?: string;
  /** The plugin's method. */
  id?: string;
  /** The named arguments. */
  cnt?: unknown;
  /** Comes back with the answer; absent when nobody waits for one. */
  cbId?: string | null;
}

/** Everything that an app posts to its shell: requests, the first screen that stands, and the end. */
export type ToShell =
  | DeviceCommand
  | { viewmsg: 'appStarted'; params: { sid?: string | undefined } }
  | 'appStopped';

/** An answer ("<method>CB"), an event ("on<Name>") or a message of the shell itself. */
export interface ShellMessage {
  obj?: string;
  id: string;
  content?: unknown;
  /** The content of messages that the client keeps to itself. */
  cnt?: unknown;
  /** The client runs the message; all others go on to the server side. */
  client?: boolean;
  /** "shell" on everything that a native shell sends. */
  source?: string;
  /** Who in the page it is for: "app", which is also meant when it is absent, or another listener. */
  destination?: string;
}
