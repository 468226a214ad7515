interface Described {
  message?: unknown;
  code?: unknown;
  cause?: unknown;
}

/** What went wrong, in words, whatever was thrown. */
export function failureText(thrown: unknown): string {
  try {
    const { message, code, cause } = Object(thrown) as Described;
    if (message === 'fetch failed' && cause) return failureText(cause); // Node says the reason there only
    return String(message || code || thrown);
  } catch {
    return typeof thrown; // an object of the app that can't be read
  }
}

/** The same for apps on phones, which get what is no error as it is. */
export const failureValue = (thrown: unknown): unknown => (thrown instanceof Error ? thrown.message : thrown);
