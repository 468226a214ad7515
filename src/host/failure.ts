/** Why the host can't start, in one line for the person who started it. */
export class StartFailure extends Error {}

/** The message of whatever was thrown. */
export const textOf = (thrown: unknown): string =>
  thrown instanceof Error
    ? thrown.message || ((thrown as { code?: string }).code ?? thrown.name)
    : String(thrown);

/** The code that the system gives its errors, as "ENOENT". */
export const codeOf = (thrown: unknown): string | undefined => (thrown as { code?: string } | null)?.code;
