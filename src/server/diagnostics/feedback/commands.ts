import { fromHex, toBase64 } from '../../../shared/bytes.ts';

/**
 * Feedback commands: the content of a client's event, or the body of a REST request from an app whose server side runs in
 * a page. Everything in them comes from outside.
 */

export interface GetTickets {
  op: 'gettickets';
  /** The design id of the screen whose tickets are wanted; without it all of the app's. */
  viewFilter: string | undefined;
  /** So many of the newest are skipped. */
  offset: number;
}

export interface AddTicket {
  op: 'addticket';
  authorId: string | undefined;
  authorName: string;
  description: string;
  /** The screen and the element that the ticket is about, as JSON text. */
  sourceObj: string;
  screenshot: string | undefined;
}

export interface UpdateTicket {
  op: 'updateticket';
  type: 'addvote' | 'removevote' | 'addcomment';
  id: string;
  /** The activity as the client wrote it, and what it says. */
  act: string;
  activity: Fields;
}

export type FeedbackCommand = GetTickets | AddTicket | UpdateTicket;

export type Fields = Record<string, unknown>;

/** A fault of the command, in words that its sender may read. */
export class InvalidCommand extends Error {}

export const fieldsOf = (value: unknown): Fields =>
  typeof value === 'object' && value && !Array.isArray(value) ? (value as Fields) : {};

/** A text that every column takes: PostgreSQL's have no zero characters. */
const textOf = (value: unknown): string | undefined =>
  typeof value === 'string' && value ? value.replaceAll('\0', '') : undefined;

/**
 * JSON that PostgreSQL can look into. Texts with zero characters or halves of a pair are stored, but then every search
 * through the column fails at them.
 */
const searchable = (json: string): string =>
  json.replace(/\\(\\|u0000|ud[89a-f]..)/g, (escape, what) => (what === '\\' ? escape : ''));

/** Reads a command. What this server does not know is nothing: it changes nothing, and succeeds. */
export function readCommand(request: Fields): FeedbackCommand | undefined {
  const { op, type } = request;
  switch (op) {
    case 'gettickets':
      return { op, viewFilter: textOf(request['viewFilter']), offset: offsetOf(request['offset']) };
    case 'addticket':
      return {
        op,
        authorId: textOf(request['authorId']),
        authorName: textOf(request['authorName']) ?? '',
        description: textOf(request['description']) ?? '',
        sourceObj: searchable(String(request['sourceObj'])),
        screenshot: textOf(request['screenshot']),
      };
    case 'updateticket': {
      const act = String(request['act']);
      const activity = activityOf(act);
      if (type !== 'addvote' && type !== 'removevote' && type !== 'addcomment') return undefined;
      return { op, type, id: textOf(request['id']) ?? '', act, activity };
    }
    default:
      return undefined;
  }
}

function offsetOf(value: unknown): number {
  if (value === undefined || value === null || value === '') return 0;
  const offset = Number.parseInt(String(value), 10);
  if (!Number.isSafeInteger(offset) || offset < 0) throw new InvalidCommand('Invalid offset');
  return offset;
}

function activityOf(text: string): Fields {
  try {
    return fieldsOf(JSON.parse(text));
  } catch (error) {
    throw new InvalidCommand((error as Error).message);
  }
}

/** Activities after a change. A vote that is withdrawn goes when it is written exactly like that. */
export function changeActivities(activities: unknown[], { type, act, activity }: UpdateTicket): unknown[] {
  if (type === 'removevote') return activities.filter((each) => JSON.stringify(each) !== act);
  const { AuthorID, AuthorName, ActivityDate, ActivityType } = activity;
  const vote = { AuthorID, AuthorName, ActivityDate, ActivityType };
  return [...activities, type === 'addvote' ? vote : activity];
}

/** The build of the app that a ticket is about. */
export interface AppBuild {
  id: string;
  projectID: string;
  appName: string;
  /** The build's GUID in the form of ids of 24 characters. */
  buildId: string;
  buildName: string | undefined;
  format: 'MOB' | 'ONL' | 'SRV';
}

export function buildOf(info: unknown, format: AppBuild['format']): AppBuild {
  const fields = fieldsOf(info);
  const [guid = ''] = (textOf(fields['buildVersion']) ?? '').split('@');
  return {
    id: textOf(fields['id']) ?? '',
    projectID: textOf(fields['projectID']) ?? '',
    appName: textOf(fields['appName']) ?? '',
    buildId: toBase64(fromHex(guid.replaceAll('-', ''))),
    buildName: textOf(fields['buildName']),
    format,
  };
}
