/** The endings of the app's own scripts, as they stand in stack lines. */
const script = /\.(?:m?js|ts)\b/;

/** A stack with only file names, lines and columns; the whole text when it names no script. */
export function shortStack(stack = ''): string {
  let short = '';
  for (const line of stack.split('\n')) {
    const ending = script.exec(line)?.index;
    if (ending === undefined) continue;
    const start = Math.max(line.lastIndexOf('/', ending), line.lastIndexOf('(', ending));
    if (start < 0) continue;
    const end = line.indexOf(')', ending);
    const place = line.slice(start + 1, end < 0 ? undefined : end).trim();
    if (place) short += `${place}\n`;
  }
  return short || stack;
}
