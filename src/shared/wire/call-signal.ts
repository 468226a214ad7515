/**
 * How two browsers arrange a call. Each is on the host's socket namespace for calls and known by its connection's id; the
 * host passes "signal" on to the one it is for and says who sent it, or answers "gone" with the call when nobody is there.
 * Sound and picture then go from browser to browser.
 */
export type CallSignal = { call: string } & (
  | { description: { type: string; sdp?: string } }
  | { candidate: Record<string, unknown> }
  | { ended: true }
);

export interface SignalFrom {
  from: string;
  signal: CallSignal;
}

/** Where the host serves it. */
export const callNamespace = '/calls';
