/** The message with the marker and a number, as "@1", replaced by the argument of that number. */
export function formatMessage(message: string, args: readonly unknown[], marker: string): string {
  const [first = '', ...pieces] = message.split(marker);
  const filled = pieces.map((piece) => {
    const digits = /^\d+/.exec(piece)?.[0] ?? '';
    const number = Number(digits);
    return number >= 1 && number <= args.length
      ? String(args[number - 1]) + piece.slice(digits.length)
      : marker + piece;
  });
  return first + filled.join('');
}
