/** Tickets as the app's session keeps them, and what the panel shows of them. */

export const filters = ['all', 'view'] as const;
export type Filter = (typeof filters)[number];

/** Votes and comments go to the session as texts, and a vote is withdrawn by exactly its text. */
export interface FeedbackActivity {
  AuthorID: string;
  AuthorName?: string;
  ActivityDate: string;
  Message?: string;
  ActivityType: number;
}

export const UpdateTypes = { VOTE: 70, COMMENT: 80 };

export interface FeedbackTicket {
  id: string;
  authorname: string;
  description: string;
  sourceobject?: { viewId?: string | undefined; markerObjId?: string };
  creationdate: string | Date;
  screenshot?: string | null;
  activities?: FeedbackActivity[];
}

export interface ShownTicket extends FeedbackTicket {
  votes: number;
  /** The user's own. */
  vote: FeedbackActivity | undefined;
  comments: FeedbackActivity[];
}

export function shownTicket(ticket: FeedbackTicket, authorId: string): ShownTicket {
  const activities = ticket.activities ?? [];
  const votes = activities.filter(({ ActivityType }) => ActivityType === UpdateTypes.VOTE);
  const comments = activities.filter(
    ({ ActivityType, Message }) => ActivityType === UpdateTypes.COMMENT && Message,
  );
  return {
    ...ticket,
    votes: votes.length,
    vote: votes.find(({ AuthorID }) => AuthorID === authorId),
    comments,
  };
}

export const commentsText = (count: number): string => `${count} comment${count === 1 ? '' : 's'}`;

/** The local time, without leading zeros. */
export function formatDate(date: Date): string {
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('-');
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].join(':')}`;
}

const shownDate = new Intl.DateTimeFormat(undefined, {
  day: 'numeric',
  month: 'short',
  year: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
});

/** Some languages have a comma within the date, too. */
export const dateText = (date: string | Date): string =>
  shownDate.format(new Date(date)).replace(/,(?=[^,]*$)/, ' @');

/** The cookie that remembers who writes tickets here. */
export const authorCookie = 'feedbackAuthor';

export function readAuthor(cookie: string, newId: () => string): { id: string; name?: string } {
  const [id, name] = cookie.split('$$$');
  return { id: id && id !== 'undefined' ? id : newId(), ...(name && { name }) };
}
