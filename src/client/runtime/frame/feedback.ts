import type { Requirements } from '../../../shared/wire/element-config.ts';
import { Client } from '../namespace.ts';
import type { MainFrame } from './main-frame.ts';

/** Tickets that users write about the app: in its own popup, or in the panel of the page that shows it. */

export interface FeedbackState {
  enabled: boolean;
  serverUrl?: string;
  ide?: boolean;
}

export interface FeedbackResponse {
  op: string;
  res?: unknown;
  err?: unknown;
  /** Which of the lists that were asked for it is. */
  list?: number;
  fromApp?: boolean;
}

/** The popup's texts and styles, and where its tickets go. */
export interface PopupRequest {
  opt?: Record<string, unknown>;
  serverUrl?: string;
}

/** Shows the popup. It comes with the feedback tools. */
export interface FeedbackClient {
  showAddFeedbackPopup(request: PopupRequest): void;
  updateAddFeedbackPopup(response: FeedbackResponse): void;
}

export function feedbackRequest(frame: MainFrame): void {
  frame.sendEvents([{ id: 'feedbackCommand', content: { op: 'list', filter: '' } }]);
}

export function feedbackCommandResponse(frame: MainFrame, response: FeedbackResponse): void {
  const { op, res, err, list, fromApp } = response;
  if (err) console.error(`Feedback query error: ${JSON.stringify(err)}`);
  if (fromApp) frame.feedbackClient?.updateAddFeedbackPopup(response);
  else window.parent.postMessage({ type: 'feedbackResponse', op, res, err, list }, '*');
}

const tools: Requirements = {
  'objects/feedback/feedback.css': { type: 'cs', name: 'feedback' },
  'objects/feedback/feedback.js': { type: 'jc', name: 'feedback' },
};

/** The server's word on feedback; a popup that somebody has asked for meanwhile opens now. */
export function isFeedbackEnabledResponse(frame: MainFrame, state: FeedbackState): void {
  const Tools = Client['feedbackClient'] as (new (state: FeedbackState) => FeedbackClient) | undefined;
  const { enabled, serverUrl, ide } = state;
  if (!Tools) {
    // The command comes again when they are here. Nobody needs them who has not asked for the popup.
    if (enabled || frame.showFeedbackPopupOptions) frame.loadRequirements(tools);
    return;
  }
  const client = new Tools({ enabled, serverUrl, ide });
  frame.feedbackClient = client;
  const waiting = frame.showFeedbackPopupOptions;
  delete frame.showFeedbackPopupOptions;
  if (waiting) client.showAddFeedbackPopup(waiting);
}

export function showAddFeedbackPopup(frame: MainFrame, request: PopupRequest): void {
  if (frame.feedbackClient) {
    frame.feedbackClient.showAddFeedbackPopup(request);
    return;
  }
  frame.showFeedbackPopupOptions = request;
  frame.sendEvents([{ id: 'isFeedbackEnabled' }]);
}
