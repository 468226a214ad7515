/** What went wrong, in words: a failed `fetch` says it in its cause only. */
export function failureText(error: unknown): string {
  const { cause, message } = error as { cause?: { message?: string; code?: string }; message?: string };
  return cause?.message || cause?.code || message || String(error);
}
