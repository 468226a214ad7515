/** What other programs need to know of this process's environment, which also holds keys and passwords. */
const known =
  /^(PATH|HOME|LANG|LC_\w+|TZ|TMPDIR|TEMP|TMP|XDG_\w+|FONTCONFIG_\w+|SystemRoot|USERPROFILE|LOCALAPPDATA)$/i;

export const programEnvironment = (): Record<string, string> =>
  Object.fromEntries(Object.entries(process.env).filter(([name]) => known.test(name))) as Record<
    string,
    string
  >;
