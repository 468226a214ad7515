/** The labels of those values that are not there yet. */
export const emptyFields = (values: Readonly<Record<string, unknown>>): string[] =>
  Object.keys(values).filter((label) => !values[label]);
