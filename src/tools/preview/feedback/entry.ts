import { make } from '../../../client/ui/make.ts';
import { commentsText, dateText, type FeedbackActivity, type ShownTicket } from './tickets.ts';

/** What the panel does with a ticket in its list. */
export interface TicketActions {
  view(): void;
  /** Toggles the user's vote. */
  vote(): void;
  comment(text: string): void;
  openComments(open: boolean): void;
}

/** A ticket in the list; what it shows follows the session's answers. */
export class TicketEntry {
  readonly node: HTMLLIElement;
  readonly #votes = make('span');
  readonly #vote = make('button', 'btn btn-boxed btn-boxed-s btn-toggle', '▲ ', this.#votes);
  readonly #list = make('ul', 'comments-list');
  readonly #count = make('span', 'comments-button');
  readonly #comments: HTMLElement;

  constructor(ticket: ShownTicket, areCommentsOpen: boolean, actions: TicketActions) {
    const view = make('button', 'btn btn-boxed btn-boxed-s', make('span', '', 'View'));
    view.disabled = !ticket.screenshot && !ticket.sourceobject?.markerObjId;
    if (ticket.screenshot) view.classList.add('selected', 'btn-primary');
    view.addEventListener('click', () => actions.view());
    this.#vote.title = 'Vote';
    this.#vote.addEventListener('click', () => actions.vote());
    const field = make('textarea');
    field.placeholder = 'Write a comment and press ENTER';
    field.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      actions.comment(field.value);
      field.value = '';
      this.#comments.scrollTop = this.#comments.scrollHeight;
    });
    const form = make('div', 'feedback-comment-form', field);
    this.#comments = make('div', 'feedback-comments', this.#list, form);
    this.#comments.classList.toggle('selected', areCommentsOpen);
    const more = make('button', 'btn btn-textual', this.#count);
    more.addEventListener('click', () => actions.openComments(this.#comments.classList.toggle('selected')));
    this.node = make(
      'li',
      '',
      make(
        'div',
        'feedback-header',
        make('h4', '', ticket.authorname),
        make('div', 'feedback-actions', view, this.#vote),
      ),
      make('p', '', ticket.description),
      make('div', 'feedback-footer', make('p', '', dateText(ticket.creationdate)), more),
      this.#comments,
    );
    this.node.id = ticket.id;
    this.showVotes(ticket.votes, ticket.vote !== undefined);
    this.showComments(ticket.comments, ticket.comments.length);
  }

  showVotes(count: number, isOwn: boolean): void {
    this.#votes.textContent = String(count);
    this.#vote.classList.toggle('selected', isOwn);
    this.#vote.ariaPressed = String(isOwn);
  }
  /** One without a text counts, but has nothing to show. */
  showComments(comments: readonly FeedbackActivity[], count: number): void {
    this.#list.replaceChildren(
      ...comments.flatMap(({ AuthorName, Message }) =>
        Message ? make('li', '', make('h4', '', AuthorName ?? ''), make('p', '', Message)) : [],
      ),
    );
    this.#count.textContent = commentsText(count);
  }
}
