import fs from 'node:fs';
import type { ParameterChange } from '../../shared/wire/parent-message.ts';
import { codeOf } from '../failure.ts';
import { log } from '../log.ts';

/** The app's parameters: those of the settings, and over them what the app has changed, kept in a file. */
export class Parameters {
  readonly #file: string;
  readonly #given: Record<string, string>;
  readonly #changed: Record<string, string>;

  constructor(file: string, given: Record<string, string>) {
    this.#file = file;
    this.#given = given;
    this.#changed = readFile(file);
  }

  get all(): Record<string, string> {
    return { ...this.#given, ...this.#changed };
  }

  /** Parameters hold keys of services, so nobody else on the machine may read the file. */
  change({ par, new: value }: ParameterChange): void {
    this.#changed[par] = value ?? '';
    const unfinished = `${this.#file}.new`;
    // Without `flush` a power cut may leave the new name with nothing in it.
    fs.writeFileSync(unfinished, JSON.stringify(this.#changed, null, 2), { mode: 0o600, flush: true });
    fs.renameSync(unfinished, this.#file);
  }
}

function readFile(file: string): Record<string, string> {
  let text: string;
  try {
    text = fs.readFileSync(file, 'utf8');
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return {};
    throw error;
  }
  const parameters = read(text);
  if (parameters) return parameters;
  // It may hold the only copy of a service's key, so it is kept for whoever can mend it.
  const kept = `${file}.damaged-${Date.now()}`;
  fs.renameSync(file, kept);
  log('ERROR', "The app's parameters are damaged: it starts with those of the settings", { file, kept });
  return {};
}

/** Nothing when the text is no record. */
function read(text: string): Record<string, string> | undefined {
  try {
    const value: unknown = JSON.parse(text);
    const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value);
    return isRecord ? (value as Record<string, string>) : undefined;
  } catch {
    return undefined;
  }
}
