import type { Common } from '../common.ts';

/** A chat with a bot, whose page stands in a frame. */
export interface ChatView extends Common {
  botName: string;
  title: string;
  icon: string;
  serverUrl: string;
  /** What the bot may do with the elements of the screens: read them, or also write. Nothing when it isn't set. */
  DOMAccess: 'r' | 'rw' | '';
  enabled: boolean;
  microphone: boolean;
  apiKey: string;
  css: string;
}

export interface ChatViewOperations {
  /** `language` is that of the chat, "it-IT" when nothing is said. */
  startSession(params?: { language?: string; [name: string]: unknown }): void;
  endSession(): void;
  addMessage(text: string): void;
  sendData(data: unknown): void;
  startListening(): void;
  stopListening(): void;
}
