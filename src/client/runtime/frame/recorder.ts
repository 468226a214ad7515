import type { MainFrame } from './main-frame.ts';

export interface FeedbackState {
  enabled: boolean;
  serverUrl?: string;
  ide?: boolean;
}
export function detect(): void {}
export function getTaggingDataResults(_results: unknown): void {}
export function sendMessageToTestAuto(_message: unknown): void {}
export function isFeedbackEnabledResponse(_frame: MainFrame, _content: FeedbackState): void {}
export function showAddFeedbackPopup(_frame: MainFrame, _content: unknown): void {}
export function feedbackCommandResponse(_frame: MainFrame, _content: unknown): void {}
