import { run, wait, type Resumer } from '../../../shared/coroutine.ts';
import { nextTurn } from '../../../shared/next-turn.ts';
import { App } from '../namespace.ts';
import { failureOf, log } from '../process/log.ts';
import { state } from '../process/state.ts';
import { processServices } from '../services.ts';
import { readText } from './read-text.ts';
import type { Texts } from './translate.ts';

/** Who waits for a file of translations that somebody else is loading, by its address. */
const loading = new Map<string, Resumer<void>[]>();

/** Loads a file of translations into the table of a language, once a process. Without the file the texts stay as they are. */
export function* loadResourceFile(given: unknown, langCode: string): Generator<unknown, void, any> {
  const address = String(given);
  const tables = (state.i18m ??= {});
  const asked = (tables.cache ??= {});
  const others = loading.get(address);
  if (others) return yield* wait<void>((resume) => void others.push(resume));
  if (Object.hasOwn(asked, address)) return;
  asked[address] = langCode;
  const table = (tables[langCode] ??= {}) as Texts;
  const waiting: Resumer<void>[] = [];
  loading.set(address, waiting);
  try {
    const text = yield* readText(address, address.includes('resources/') ? 'resource' : undefined);
    Object.assign(table, textsOf(yield* processServices.parseXml(text)));
  } catch (error) {
    const { message } = failureOf(error);
    log('WARN', `Translations not loaded: ${message}`, 'App.loadResourceFile', { address });
  }
  loading.delete(address);
  for (const resume of waiting) nextTurn(() => resume());
}

/** A file of translations as records: every element below the root is a list. */
interface StringTable {
  root?: { stringlist?: { id?: unknown[]; translation?: unknown[] }[] };
}

function textsOf({ root }: StringTable): Texts {
  const texts: Texts = {};
  for (const { id: [id] = [], translation: [text] = [] } of root?.stringlist ?? []) {
    if (typeof id === 'string' && typeof text === 'string') texts[id] = text;
  }
  return texts;
}

App['loadResourceFile'] = (address: unknown, langCode: string, done: Resumer<void> = () => {}): void =>
  run(loadResourceFile(address, langCode), done);
