import type { AddTicket, AppBuild, GetTickets } from './commands.ts';

/** The statements on the tracking database. Whatever comes from outside is a parameter. */

export interface Statement {
  sql: string;
  parameters: unknown[];
}

const pageSize = 10;

export function selectTickets({ viewFilter, offset }: GetTickets, { id }: AppBuild): Statement {
  const ofView = viewFilter ? " and sourceobject->>'viewId' = $2" : '';
  return {
    sql: `select * from issues where applicationjsonid = $1${ofView}
      order by creationdate desc, code desc limit ${pageSize} offset ${offset}`,
    parameters: viewFilter ? [id, viewFilter] : [id],
  };
}

/** Until the end of the transaction nobody else numbers tickets of the app. */
export const lockTickets = ({ id }: AppBuild): Statement => ({
  sql: 'select pg_advisory_xact_lock(hashtext($1))',
  parameters: [`feedback ${id}`],
});

/** The highest number among the app's tickets, and its row for this project and format. */
export const selectNumbers = ({ id, projectID, format }: AppBuild): Statement => ({
  sql: `select (select max(code) from issues where applicationjsonid = $1) as code,
    (select id from issueapplications where applicationjsonid = $1 and projectjsonid = $2 and format = $3
      limit 1) as application`,
  parameters: [id, projectID, format],
});

export const insertApplication = (id: string, build: AppBuild): Statement =>
  insert('issueapplications', {
    id,
    projectjsonid: build.projectID,
    applicationjsonid: build.id,
    applicationname: build.appName,
    format: build.format,
  });

export interface TicketKeys {
  id: string;
  application: string;
  code: number;
  /** The author's id when the command has none. */
  author: string;
  /** The local time, to the second. */
  created: string;
}

export const insertTicket = (command: AddTicket, build: AppBuild, keys: TicketKeys): Statement =>
  insert('issues', {
    id: keys.id,
    issueapplicationid: keys.application,
    projectjsonid: build.projectID,
    applicationjsonid: build.id,
    buildid: build.buildId,
    buildformat: build.format,
    authorid: command.authorId ?? keys.author,
    authorname: command.authorName,
    description: command.description,
    sourceobject: command.sourceObj,
    creationdate: keys.created,
    issuetype: 1,
    activities: '[]',
    code: keys.code,
    screenshot: command.screenshot,
    buildname: build.buildName,
  });

export const selectActivities = (id: string): Statement => ({
  sql: 'select activities from issues where id = $1 for update',
  parameters: [id],
});

export const updateActivities = (id: string, activities: unknown[], votes: number): Statement => ({
  sql: 'update issues set activities = $2, votes = votes + $3 where id = $1',
  parameters: [id, JSON.stringify(activities), votes],
});

/** Columns without a value keep what the table gives them. */
function insert(table: string, row: Record<string, unknown>): Statement {
  const given = Object.entries(row).filter(([, value]) => value !== undefined);
  const columns = given.map(([name]) => name).join(', ');
  const places = given.map((_, i) => `$${i + 1}`).join(', ');
  return {
    sql: `insert into ${table} (${columns}) values (${places})`,
    parameters: given.map(([, value]) => value),
  };
}
