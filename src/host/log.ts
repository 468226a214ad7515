import { Pace } from '../shared/counts.ts';

/** The host's log: the same lines as those of the app processes, on the same console. */

type Level = 'INFO' | 'WARN' | 'ERROR';

/** Strangers bring about many lines, and could fill the disk with them. So many of each kind are written at once, and one a second. */
const atOnce = 60;

interface Kind {
  pace: Pace;
  omitted: number;
}
const kinds = new Map<string, Kind>();

export function log(level: Level, message: string, data: Record<string, unknown> = {}): void {
  const kind = kinds.get(message) ?? { pace: new Pace(1, atOnce), omitted: 0 };
  kinds.set(message, kind);
  if (kind.pace.left() < 1) {
    kind.omitted++;
    return;
  }
  kind.pace.allows(1);
  const { omitted } = kind;
  kind.omitted = 0;
  const told = JSON.stringify(omitted ? { ...data, omitted } : data);
  const line = `${new Date().toISOString()} - ${level} - ${message} - (sender: host, data: ${told})`;
  if (level === 'ERROR') console.error(line);
  else console.log(line);
}
