/** Why the host can't start, in one line for the person who started it. */
export class StartFailure extends Error {}

/** The code that the system gives its errors, as "ENOENT". */
export const codeOf = (thrown: unknown): string | undefined => (thrown as { code?: string } | null)?.code;
