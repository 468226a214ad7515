/** What a trace item stands for. A statement of instrumented code has no kind. */
export const ItemTypeMap = {
  INFO: 'i',
  ENTERMETH: 'e',
  EXITMETH: 'q',
  QUERY: 'r',
  QUERYRES: 'rs',
  LOG: 'l',
  EXCEPTION: 'x',
  WARNING: 'w',
  WATCH: 'wa',
} as const;
export type ItemKind = (typeof ItemTypeMap)[keyof typeof ItemTypeMap];

/**
 * Whether a session is traced, and for whom: live for the design environment, automatically for a file on the server, or
 * live for a while in place of the file.
 */
export type TraceMode = 'off' | 'live' | 'auto' | 'liveOverAuto';

/** Milliseconds between the end of a request and its close. */
export const closeMargin = 500;
/** A batch that arrives while a request waits for its close goes on with it if that is younger than this. */
export const reuseMargin = 5000;
export const maxItems = 50_000;
/** After a full request, the next one opens only when this many milliseconds have passed without an item. */
export const asyncLoopMargin = 1000;
/** So many iterations of a loop are traced. */
export const debugCycles = 10;

/** A request on its way to whoever reads it; `req` is its JSON text. */
export interface Delivery {
  appid: string | undefined;
  req: string;
  offline?: true;
}
