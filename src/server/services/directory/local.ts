import type { ConnectionOptions } from 'node:tls';
import type { Client, Entry, Filter, SearchOptions } from 'ldapts';

/** How the app reaches a directory. */
export interface DirectoryConfig {
  /** Such as "ldaps://directory.example.it". */
  url: string;
  /** Below it lie users and groups. */
  baseDN: string;
  /** The account that searches; without one the directory must let anybody search. */
  username?: string;
  password?: string;
  tlsOptions?: ConnectionOptions;
  /** Milliseconds for one answer. */
  timeout?: number;
}

export interface DirectoryOptions {
  /** A filter in the directory's own language. What a user has typed belongs into `findUser`, never into a filter. */
  filter?: string;
  baseDN?: string;
  attributes?: string[];
  sizeLimit?: number;
}

type Given = DirectoryOptions | null | undefined;

const patience = 10_000;
/** How long a connection without work stays. */
const idleTime = 60_000;
const atOnce = 20;

/** Never all: some directories give password hashes to those who may see them. */
const shown = {
  user: 'cn sn givenName displayName mail uid sAMAccountName userPrincipalName telephoneNumber description',
  group: 'cn description member uniqueMember',
};
const names = { user: 'uid sAMAccountName userPrincipalName mail cn', group: 'cn sAMAccountName' };
type Kind = keyof typeof names;

/** The server's mark for "show deleted objects too". */
const showDeleted = '1.2.840.113556.1.4.417';

const isDN = (name: string): boolean => /^\s*[\w.-]+\s*=/.test(name);
const listOf = (value: Entry[string] | undefined): string[] => [value ?? []].flat().map(String);

/** The operations of a directory, over one connection that opens on first use. */
export class LocalDirectory {
  declare private readonly config: DirectoryConfig;
  declare private opened: Promise<Client> | undefined;
  declare private searches: number;
  declare private idle: NodeJS.Timeout | undefined;

  constructor(config: DirectoryConfig) {
    Object.defineProperty(this, 'config', { value: config });
    this.searches = 0;
  }

  // ---- Operations ----

  /**
   * Whether the password is the user's. He may name himself as `findUser` takes it; where nobody is set to search, the name
   * goes to the directory as it stands.
   */
  async authenticate(username: string, password: string): Promise<boolean> {
    const isOwnName = isDN(username) || (!this.config.username && /[@\\]/.test(username));
    const name = isOwnName ? username : (await this.findUser({ attributes: ['cn'] }, username))?.dn;
    if (!name) return false;
    const { InvalidCredentialsError } = await import('ldapts');
    const client = await this.client();
    try {
      await client.bind(name, password);
      return true;
    } catch (error) {
      if (error instanceof InvalidCredentialsError) return false;
      throw this.explained(error);
    } finally {
      await client.unbind().catch(() => {});
    }
  }

  findUser(options: Given, username: string): Promise<Entry | undefined> {
    return this.one('user', options, username);
  }
  findGroup(options: Given, name: string): Promise<Entry | undefined> {
    return this.one('group', options, name);
  }
  findUsers(options?: Given): Promise<Entry[]> {
    return this.all('user', options);
  }
  findGroups(options?: Given): Promise<Entry[]> {
    return this.all('group', options);
  }
  async find(options: Given): Promise<{ users: Entry[]; groups: Entry[] }> {
    const [users, groups] = await Promise.all([this.findUsers(options), this.findGroups(options)]);
    return { users, groups };
  }
  async userExists(options: Given, username: string): Promise<boolean> {
    return Boolean(await this.findUser(options, username));
  }
  async groupExists(options: Given, name: string): Promise<boolean> {
    return Boolean(await this.findGroup(options, name));
  }

  /** Also by way of groups within groups. */
  async isUserMemberOf(options: Given, username: string, groupName: string): Promise<boolean> {
    const group = await this.findGroup(options, groupName);
    const groups = group ? await this.getGroupMembershipForUser(options, username) : [];
    return groups.some(({ dn }) => dn === group!.dn);
  }
  async getGroupMembershipForUser(options: Given, username: string): Promise<Entry[]> {
    return this.groupsAbove(options, await this.findUser(options, username));
  }
  async getGroupMembershipForGroup(options: Given, name: string): Promise<Entry[]> {
    return this.groupsAbove(options, await this.findGroup(options, name));
  }
  async getUsersForGroup(options: Given, name: string): Promise<Entry[]> {
    const group = await this.findGroup(undefined, name);
    return group ? this.usersBelow(options, group) : [];
  }

  /** What a directory server tells about itself. */
  async getRootDSE(url?: string, attributes?: string[]): Promise<Entry | undefined> {
    const client = await this.client(url);
    try {
      const wanted = attributes ?? ['*', '+'];
      const { searchEntries } = await client.search('', { scope: 'base', attributes: wanted });
      return searchEntries[0];
    } catch (error) {
      throw this.explained(error, url);
    } finally {
      await client.unbind().catch(() => {});
    }
  }

  /** The recycle bin of a directory that has one. */
  async findDeletedObjects(options?: Given): Promise<Entry[]> {
    const { Control, EqualityFilter } = await import('ldapts');
    const place = { ...options, baseDN: options?.baseDN ?? `CN=Deleted Objects,${this.config.baseDN}` };
    const deleted = new EqualityFilter({ attribute: 'isDeleted', value: 'TRUE' });
    return this.search(place, [deleted], undefined, new Control(showDeleted, { critical: true }));
  }

  // ---- Searches ----

  private async all(kind: Kind, options: Given, ...more: Filter[]): Promise<Entry[]> {
    const asked = options?.attributes ?? shown[kind].split(' ');
    const attributes = [...asked, 'objectClass'];
    const found = await this.search({ ...options, attributes }, [await ofKind(kind), ...more]);
    // Computers pass for people. A filter can't say so: directories without computers would find nobody.
    return found
      .filter(({ objectClass }) => !listOf(objectClass).includes('computer'))
      .map((entry) => withOnly(entry, asked));
  }

  /** The one with the name. Names are compared as they stand: "*" is nobody's. */
  private async one(kind: Kind, options: Given, name: string): Promise<Entry | undefined> {
    if (!name) return undefined;
    if (isDN(name)) return this.at(kind, options, name);
    const found = await this.all(kind, options, await anyOf(names[kind].split(' '), [name]));
    if (found.length > 1) throw new Error(`The directory knows ${found.length} with the name ${name}`);
    return found[0];
  }

  /** The user or group in a place. */
  private async at(kind: Kind | undefined, options: Given, dn: string): Promise<Entry | undefined> {
    const { InvalidDNSyntaxError, NoSuchObjectError } = await import('ldapts');
    const attributes = kind
      ? shown[kind].split(' ')
      : [...`${shown.user} ${shown.group}`.split(' '), 'objectClass'];
    const filters = kind ? [await ofKind(kind)] : [];
    try {
      const [entry] = await this.search({ ...options, baseDN: dn }, filters, { attributes, scope: 'base' });
      return entry;
    } catch (error) {
      if (error instanceof NoSuchObjectError || error instanceof InvalidDNSyntaxError) return undefined;
      throw error;
    }
  }

  private async groupsAbove(options: Given, member: Entry | undefined): Promise<Entry[]> {
    const found = new Map<string, Entry>();
    let level = member ? [member.dn] : [];
    while (level.length) {
      const groups = await this.all('group', options, await anyOf(['member', 'uniqueMember'], level));
      level = groups.map(({ dn }) => dn).filter((dn) => !found.has(dn));
      for (const group of groups) found.set(group.dn, group);
    }
    return [...found.values()];
  }

  private async usersBelow(options: Given, group: Entry): Promise<Entry[]> {
    // Large groups don't list all their members; directories that have those note the groups at the user.
    const noted = await this.all('user', options, await anyOf(['memberOf'], [group.dn]));
    const users = new Map(noted.map((user) => [user.dn, user]));
    const seen = new Set([group.dn]);
    const waiting = membersOf(group);
    while (waiting.length) {
      const level = waiting.splice(0, atOnce).filter((dn) => !seen.has(dn) && seen.add(dn) && !users.has(dn));
      for (const entry of await Promise.all(level.map((dn) => this.at(undefined, options, dn)))) {
        if (!entry) continue;
        const inside = membersOf(entry);
        if (inside.length) waiting.push(...inside);
        else if (listOf(entry['objectClass']).some((name) => /person$/i.test(name)))
          users.set(entry.dn, entry);
      }
    }
    return [...users.values()];
  }

  private async search(
    options: Given,
    filters: Filter[],
    defaults: SearchOptions = {},
    control?: InstanceType<typeof import('ldapts').Control>,
  ): Promise<Entry[]> {
    const { AndFilter, FilterParser } = await import('ldapts');
    const { filter, baseDN = this.config.baseDN, attributes, sizeLimit } = options ?? {};
    const all = filter ? [...filters, FilterParser.parseString(filter)] : filters;
    clearTimeout(this.idle);
    this.searches++;
    try {
      const client = await this.connection();
      const { searchEntries } = await client.search(
        baseDN,
        {
          paged: defaults.scope !== 'base',
          ...defaults,
          ...(all.length ? { filter: new AndFilter({ filters: all }) } : {}),
          ...(attributes ? { attributes } : {}),
          ...(sizeLimit ? { sizeLimit, paged: false } : {}),
        },
        control,
      );
      return searchEntries.map(withoutGaps);
    } catch (error) {
      throw this.explained(error);
    } finally {
      if (!--this.searches) this.idle = setTimeout(() => this.hangUp(), idleTime).unref();
    }
  }

  // ---- Connections ----

  /** The one for searches. One that was lost would come back without its login: a new one takes its place. */
  private connection(): Promise<Client> {
    const before = this.opened;
    this.opened = (async () => {
      const known = await before?.catch(() => undefined);
      return known?.isConnected ? known : this.open();
    })();
    return this.opened;
  }
  private async open(): Promise<Client> {
    const { username = '', password = '' } = this.config;
    const client = await this.client();
    await client.bind(username, password);
    return client;
  }
  private hangUp(): void {
    void this.opened?.then((client) => client.unbind()).catch(() => {});
    this.opened = undefined;
  }

  private async client(url = this.config.url): Promise<Client> {
    const { Client } = await import('ldapts');
    const { timeout = patience, tlsOptions } = this.config;
    return new Client({ url, timeout, connectTimeout: timeout, ...(tlsOptions ? { tlsOptions } : {}) });
  }

  private explained(error: unknown, url = this.config.url): unknown {
    const { code, errors, name, message } = error as Error & { code?: unknown; errors?: { code?: string }[] };
    const reason = typeof code === 'string' ? code : errors?.[0]?.code;
    if (reason) return new Error(`The directory ${url} can't be reached: ${reason}`, { cause: error });
    if (message.startsWith(' Code:')) {
      // The server has sent no words. The error's name has some, such as "SizeLimitExceededError".
      const words = name.replace(/Error$/, '').replace(/\B[A-Z]/g, ' $&');
      (error as Error).message = `The directory ${url} refuses: ${words.toLowerCase()}`;
    }
    return error;
  }
}

const membersOf = (group: Entry): string[] => [...listOf(group['member']), ...listOf(group['uniqueMember'])];

const withOnly = (entry: Entry, attributes: string[]): Entry => {
  const { objectClass, ...rest } = entry;
  return attributes.some((name) => /^(objectClass|\*)$/i.test(name)) ? entry : (rest as Entry);
};

/** An entry without the attributes that it lacks. */
const withoutGaps = (entry: Entry): Entry =>
  Object.fromEntries(
    Object.entries(entry).filter(([, value]) => !Array.isArray(value) || value.length),
  ) as Entry;

const ofKind = (kind: Kind): Promise<Filter> =>
  anyOf(['objectClass'], kind === 'user' ? ['person'] : ['group', 'groupOfNames', 'groupOfUniqueNames']);

/** What has one of the values in one of the attributes. */
async function anyOf(attributes: string[], values: string[]): Promise<Filter> {
  const { EqualityFilter, OrFilter } = await import('ldapts');
  return new OrFilter({
    filters: values.flatMap((value) =>
      attributes.map((attribute) => new EqualityFilter({ attribute, value })),
    ),
  });
}
