/** What the functions that open popups take: the server's options, whose type is known by then. */
export type Opening<O extends { type: string }> = Omit<O, 'type'> & {
  type?: string;
  cbId?: string | undefined;
};
