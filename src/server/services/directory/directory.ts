import type { Entry } from 'ldapts';
import type { Resumer, Waiting } from '../../../shared/coroutine.ts';
import { isOffline } from '../../core/host.ts';
import { publish } from '../../core/namespace.ts';
import { hide } from '../hide.ts';
import { start, withOperations, type Maybe, type Operation } from '../operations.ts';
import { RemotePlugin } from '../remote-plugin.ts';
import { LocalDirectory, type DirectoryConfig, type DirectoryOptions } from './local.ts';

export type { DirectoryConfig, DirectoryOptions };

/** A directory that a connector reaches. */
export interface RemoteConfig {
  /** The connector's name, "://" and that of its plugin. */
  cc: string;
  APIKey?: string;
}

type Options = Maybe<DirectoryOptions>;
type OfOne<Result> = Operation<[name: string, ...Options], Result>;
type Free<Result> = Operation<Options, Result>;

interface Operations {
  authenticate: Operation<[username: string, password: string], boolean>;
  isUserMemberOf: Operation<[username: string, groupName: string, ...Options], boolean>;
  find: Free<{ users: Entry[]; groups: Entry[] }>;
  findUser: OfOne<Entry | undefined>;
  findGroup: OfOne<Entry | undefined>;
  findUsers: Free<Entry[]>;
  findGroups: Free<Entry[]>;
  groupExists: OfOne<boolean>;
  userExists: OfOne<boolean>;
  getGroupMembershipForGroup: OfOne<Entry[]>;
  getGroupMembershipForUser: OfOne<Entry[]>;
  getUsersForGroup: OfOne<Entry[]>;
  getRootDSE: Operation<[] | [url: string | undefined, ...Maybe<string[]>], Entry | undefined>;
  findDeletedObjects: Free<Entry[]>;
}
type Name = keyof Operations;

/** How many names stand before the options. These go on behind them; "as given" hands on what the caller gave. */
const orders: Record<Name, number | 'as given'> = {
  authenticate: 'as given',
  isUserMemberOf: 2,
  find: 0,
  findUser: 1,
  findGroup: 1,
  findUsers: 'as given',
  findGroups: 'as given',
  groupExists: 1,
  userExists: 1,
  getGroupMembershipForGroup: 1,
  getGroupMembershipForUser: 1,
  getUsersForGroup: 1,
  getRootDSE: 'as given',
  findDeletedObjects: 'as given',
};

function handedOn(name: Name, args: unknown[]): unknown[] {
  const count = orders[name];
  if (count === 'as given') return args;
  return [args[count] ?? {}, ...args.slice(0, count)];
}

interface Runs {
  exec(cid: string, args: unknown[]): Waiting<unknown>;
}
const Operated = withOperations<Operations, Runs>(Object.keys(orders), (self, name, args, done) =>
  self.exec(name, [...handedOn(name as Name, args), done]),
);

/** Logs users in against a directory service and asks it for users and groups: directly, or through a connector. */
export class ActiveDirectory extends Operated {
  declare readonly app: { readonly id: string };
  declare readonly config: DirectoryConfig | RemoteConfig;
  declare readonly remotead?: RemotePlugin;
  declare readonly ad?: LocalDirectory;

  constructor(app: { readonly id: string }, config: DirectoryConfig | RemoteConfig) {
    super();
    if (isOffline()) throw new Error('Cannot create App.ActiveDirectory instance in offline mode');
    hide(this, { app, config });
    const work =
      'cc' in config && config.cc
        ? { remotead: new RemotePlugin(app, config.cc, config.APIKey) }
        : { ad: new LocalDirectory(config as DirectoryConfig) };
    Object.assign(this, work);
  }

  /** Runs an operation. Behind its arguments stands the callback, or nothing. */
  exec(cid: string, args: unknown[]): Waiting<unknown> {
    const done = args.at(-1) as Resumer<any> | undefined;
    const given = args.slice(0, -1);
    // With an empty password some directories let anybody in, as a guest: those behind a connector, too.
    if (cid === 'authenticate' && !(given[0] && given[1])) return start(this, async () => false, done);
    if (this.remotead) return this.remotead.callMethod('ActiveDirectory', cid, given, done);
    const directory = this.ad as unknown as Record<string, (...args: unknown[]) => Promise<unknown>>;
    return start(this, () => directory[cid]!(...given), done);
  }
}
publish('ActiveDirectory', ActiveDirectory);
