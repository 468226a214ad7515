import { namesList, type ValueList } from '../../../shared/value-list.ts';

/** What the analytics server can be asked, and what it wants to know first. */

export const cmds = {
  send: 'analyticsSend',
  query: 'analyticsQuery',
  setAlert: 'analyticsSetAlert',
  getAlert: 'analyticsGetAlert',
  delete: 'analyticsDelete',
  config: 'analyticsConfig',
  status: 'analyticsStatus',
} as const;

/** Where a request goes; what is absent is the object's own setting. */
export interface Routing {
  serverUrl?: string;
  appName?: string;
  apiKey?: string;
  urlParams?: Record<string, unknown>;
}

export type Routed = Routing & Record<string, unknown>;

/** Takes the routing out of a command; the server does not get it. */
export function takeRouting(command: Routed, withParameters = false): Routing {
  const routing: Routing = {};
  const names = [
    'serverUrl',
    'appName',
    'apiKey',
    ...(withParameters ? (['urlParams'] as const) : []),
  ] as const;
  for (const name of names) {
    Object.assign(routing, { [name]: command[name] });
    delete command[name];
  }
  return routing;
}

export const lists = namesList(['apps', 'browsers', 'os', 'countries', 'languages', 'customEvents']);
export const categories = namesList(['sessions', 'users', 'events', 'pageviews', 'exceptions']);
export const timeUnit = namesList(['hour', 'day', 'week', 'month', 'dayHour', 'weekDay']);

const choices = <const G extends string, const S extends string>(
  groupBy: readonly G[],
  statsType: readonly S[],
): {
  groupBy: ValueList<{ readonly [K in G]: K }>;
  statsType: ValueList<{ readonly [K in S]: K }>;
} => ({ groupBy: namesList(groupBy), statsType: namesList(statsType) });

/** How the statistics of each category may be grouped, and what they may count. */
export const statistics = {
  sessions: choices(['duration', 'weeklyUsage'], ['newUsers', 'returningUsers']),
  users: choices(
    ['place', 'os', 'browser', 'lang', 'city'],
    [
      'sessions',
      'sessionsPerUsers',
      'sessionsDuration',
      'interactionsPerPage',
      'interactionsPerMinute',
      'newUsers',
      'returningUsers',
      'allUsers',
      'pageviews',
      'exceptions',
      'customEvent',
    ],
  ),
  events: choices(
    ['view', 'properties'],
    [
      'interactionsPerPage',
      'interactionsPerSession',
      'interactionsPerPageNewUsers',
      'interactionsPerPageReturningUsers',
      'interactionsPerSessionNewUsers',
      'interactionsPerSessionReturningUsers',
    ],
  ),
  pageviews: choices(
    ['view', 'navigationFlow'],
    ['duration', 'allUsers', 'newUsers', 'returningUsers', 'interactions'],
  ),
  exceptions: choices(
    ['type'],
    ['totalExceptions', 'sessions', 'usersAffected', 'newUsersAffected', 'returningUsersAffected'],
  ),
};

export interface Query extends Routing {
  category: string;
  groupBy?: string;
  statsType?: string;
  params?: unknown;
  filter?: {
    apps?: string | string[];
    from?: unknown;
    to?: unknown;
    compareWith?: { from?: unknown; to?: unknown; build?: unknown };
  };
}

/** What is wrong with a query, if anything. */
export function faultOf(query: Partial<Query> | undefined): string | undefined {
  const failed = (why: string): string => `Cannot execute query: ${why}`;
  if (!query?.category) return failed('missing category property');
  if (Object.hasOwn(lists, query.category)) return undefined;
  const { filter } = query;
  if (!filter) return failed('no filter set');
  for (const name of ['apps', 'from', 'to'] as const) {
    if (!filter[name]) return failed(`missing ${name} property in filter`);
  }
  const { from, to, build } = filter.compareWith ?? {};
  return (from && to) || build ? undefined : failed('bad compareWith property in filter');
}

/** The query as the server gets it. */
export function plainQuery({ filter, params, ...query }: Query): object {
  const apps = filter?.apps;
  return {
    ...query,
    params: typeof params === 'object' && params && !Array.isArray(params) ? params : {},
    filter: { ...filter, ...(typeof apps === 'string' && { apps: [apps] }) },
  };
}
