import fs from 'node:fs';
import type { ParameterChange } from '../../shared/wire/parent-message.ts';
import { codeOf } from '../failure.ts';

/** The app's parameters: those of the settings, and over them what the app has changed, kept in a file. */
export class Parameters {
  readonly #file: string;
  readonly #given: Record<string, string>;
  readonly #changed: Record<string, string>;

  constructor(file: string, given: Record<string, string>) {
    this.#file = file;
    this.#given = given;
    try {
      this.#changed = JSON.parse(fs.readFileSync(file, 'utf8')) as Record<string, string>;
    } catch (error) {
      if (codeOf(error) !== 'ENOENT') throw error;
      this.#changed = {};
    }
  }

  get all(): Record<string, string> {
    return { ...this.#given, ...this.#changed };
  }

  /** Parameters hold keys of services, so nobody else on the machine may read the file. */
  change({ par, new: value }: ParameterChange): void {
    this.#changed[par] = value ?? '';
    const unfinished = `${this.#file}.new`;
    fs.writeFileSync(unfinished, JSON.stringify(this.#changed, null, 2), { mode: 0o600 });
    fs.renameSync(unfinished, this.#file);
  }
}
