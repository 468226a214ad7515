import { isPlainName } from '../../shared/files/paths.ts';

/** What the launcher keeps of an app, and how it reads what others say about one. */

const text = (value: unknown): string => (typeof value === 'string' ? value : '');
const flag = (value: unknown): boolean => value === true;
const number = (value: unknown): number => (Number.isFinite(value) ? (value as number) : 0);

/** The fields of an entry in the stored list, in their order. */
const stored = {
  /** The app's key, and the name of its folders on the phone. */
  name: text,
  /** Markup. */
  title: text,
  version: text,
  /** Markup: who publishes the app. */
  header: text,
  /** Where an online app starts, and where an offline one's package is. "root:" before it: it came with the launcher. */
  url: text,
  /** Where the app's own update document is. */
  updateURL: text,
  /** Says that the package was installed on the phone. The folder's address may change, so it is asked for at each start. */
  dir: text,
  root: flag,
  online: flag,
  installed: flag,
  installing: flag,
  visible: flag,
  order: number,
  icon: text,
  kick: number,
  inplace: flag,
  beta: flag,
  removable: flag,
  buildDate: text,
};

export type AppRecord = { [F in keyof typeof stored]: ReturnType<(typeof stored)[F]> };

/** What a list says of an app: some of the fields, and a few that are not stored. */
export type AppConfig = Partial<Omit<AppRecord, 'inplace'>> & {
  name: string;
  /** Also a text with the operating systems on which the app starts in the launcher's own page. */
  inplace?: boolean | string;
  /** The design environment's preview. */
  ide?: boolean;
  mode?: 'offline' | 'online';
};

/** The known fields of a record; without one, all fields, empty. */
function readFields(value?: object): Partial<AppRecord> {
  const fields = Object.entries(stored).filter(([name]) => !value || Object.hasOwn(value, name));
  return Object.fromEntries(fields.map(([name, read]) => [name, read((value as any)?.[name])]));
}

export const emptyRecord = readFields() as AppRecord;

/** What only the launcher itself may say: an entry of its own list, or the app that comes with it. */
const ownFields = ['dir', 'installed', 'installing'] as const;

/**
 * Reads what a list says of an app, which a server has sent: known fields alone. The name becomes a folder's, so any other
 * than a plain one would reach, or remove, what belongs to others.
 */
export function readConfig(value: unknown, system: string, isOwn = false): AppConfig | undefined {
  if (typeof value !== 'object' || value === null) return undefined;
  const { name, inplace, ide, mode } = value as AppConfig;
  if (!isPlainName(name)) return undefined;
  const config: AppConfig = readFields(value) as AppConfig;
  if (!isOwn) for (const field of ownFields) delete config[field];
  if (typeof inplace === 'string') config.inplace = inplace.includes(system.toLowerCase());
  if (ide === true) config.ide = true;
  if (mode === 'offline' || mode === 'online') config.mode = mode;
  return config;
}
