import fs from 'node:fs/promises';
import path from 'node:path';

const keptFor = 30 * 86_400_000;

/** The debug traces that sessions hand over, a file a session. */
export class Traces {
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** A text is the session's whole trace; a record is one more request of it. */
  async store(sid: string, content: unknown): Promise<void> {
    const file = path.join(this.#folder, encodeURIComponent(sid));
    await fs.mkdir(this.#folder, { recursive: true, mode: 0o700 });
    if (typeof content === 'string') await fs.writeFile(`${file}.json`, content);
    else await fs.appendFile(`${file}.jsonl`, `${JSON.stringify(content)}\n`);
  }

  async purge(): Promise<void> {
    await fs.mkdir(this.#folder, { recursive: true, mode: 0o700 });
    for (const name of await fs.readdir(this.#folder)) {
      const file = path.join(this.#folder, name);
      const { mtimeMs } = await fs.stat(file);
      if (Date.now() - mtimeMs > keptFor) await fs.rm(file, { force: true });
    }
  }
}
