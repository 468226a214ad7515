/** A text as an SQL literal; nothing stays nothing. */
export const sqlEscape = (_app: unknown, text: string | null | undefined): string =>
  text ? `'${text.replaceAll("'", "''")}'` : '';
