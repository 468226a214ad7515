/** What the client says by itself. It speaks English. */
export const clientWords = {};
