/** A connection's id: the digits of a random fraction. */
export const newId = (): string => String(Math.random()).slice(2);
