/** What went wrong, in words: a failed `fetch` says it in its cause only. */
export function failureText(error: unknown): string {
  const { cause, message } = error as { cause?: { message?: string; code?: string }; message?: string };
  const reason = message === 'fetch failed' ? cause?.message || cause?.code : undefined;
  return reason || message || String(error);
}
