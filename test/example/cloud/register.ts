/** Imports what only the cloud has: keys, and the code that uses them. */
export {};
