/** False for what is absent or an empty text, which is how the server side takes a value back. */
export const isGiven = (value: unknown): boolean => value !== undefined && value !== null && value !== '';
