/**
 * What the server side wants a client to do. The commands of one turn leave together, in the order in which they
 * were queued, calls of widget operations behind all others.
 */
export interface UiCommand {
  /** An element, a view, a device plugin or a notice; absent for a command of the frame. */
  obj?: string;
  /** The operation; absent only in notices to the preview. */
  id?: string;
  /** The content; a list `params` in it becomes the arguments of an element's operation. */
  cnt?: unknown;
  /** The content of element commands that are events sent on to the other clients. */
  content?: unknown;
  /** Device commands: the answer carries it back. */
  cbId?: string | null;
  /** The text of a notice. */
  txt?: string;
}

/** A run of commands for the same clients. */
export interface CommandBatch {
  /** true: for the client `cidr` alone; null: for every client of the session. */
  cide: true | null;
  cidr: string | null;
  cmds: UiCommand[];
}
