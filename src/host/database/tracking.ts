import pg from 'pg';
import { codeOf } from '../failure.ts';
import type { Database } from './database.ts';

/** The database in which an app's feedback is kept. Several apps may share it, so its name is fixed. */
const name = '$trackingDB$';

export const trackingTables = `
  create table if not exists issueapplications (id char(24) primary key, projectjsonid text, applicationjsonid text,
    applicationname text, format char(3));
  create table if not exists issues (id char(24) primary key,
    issueapplicationid char(24) references issueapplications, projectjsonid text, applicationjsonid text, buildid text,
    buildformat char(3), authorid text, authorname text, description text, sourceobject json, creationdate timestamp,
    issuetype integer, activities json, code integer, screenshot text, buildname text, votes integer default 0,
    unique (applicationjsonid, code))`;

const duplicateDatabase = '42P04';

/** Makes the database for feedback, unless it is there. */
export async function makeTracking({ address, environment }: Database): Promise<void> {
  const { PGSSLMODE: mode } = environment;
  const run = async (database: string, sql: string): Promise<void> => {
    const connectionString = `${address}/${database}${mode ? `?sslmode=${mode}` : ''}`;
    const client = new pg.Client({ connectionString });
    await client.connect();
    try {
      await client.query(sql);
    } finally {
      await client.end();
    }
  };
  await run('postgres', `create database "${name}"`).catch((error: unknown) => {
    if (codeOf(error) !== duplicateDatabase) throw error;
  });
  await run(name, trackingTables);
}
