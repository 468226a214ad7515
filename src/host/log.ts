/** The host's log: the same lines as those of the app processes, on the same console. */

type Level = 'INFO' | 'WARN' | 'ERROR';

export function log(level: Level, message: string, data: Record<string, unknown> = {}): void {
  const line = `${new Date().toISOString()} - ${level} - ${message} - (sender: host, data: ${JSON.stringify(data)})`;
  if (level === 'ERROR') console.error(line);
  else console.log(line);
}
