/**
 * Objects, lists and named values in one message. Reading JSON takes the longer the more it holds, and stops everybody; so does
 * writing and reading it once more for the app process. Ordinary documents of 4 MB, as phones and other programs may send them,
 * hold some 200,000.
 */
export const mostValues = { page: 50_000, program: 250_000 };
