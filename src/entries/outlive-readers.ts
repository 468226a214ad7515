/** Whoever reads the log may go away, as a pipe's other end does; the program goes on. Each failed line would else be one more to log. */
export function outliveReaders(): void {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
}
