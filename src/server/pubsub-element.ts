import type { Resumer, Waiting } from '../shared/coroutine.ts';

/** What screens see of the element that exchanges messages with other processes. Only a server process has it. */
export interface PubsubElement {
  topic: string | undefined;
  host: string;
  port: number;
  password: string | undefined;
  connect(done?: Resumer<void>): boolean;
  sendMessage(message: unknown, done?: Resumer<void>): boolean;
  onMessage(id: string, message: any): Waiting<void> | void;
}

declare module './core/ui/definition.ts' {
  interface Helpers {
    Pubsub: {
      takes: { topic: string; host: string; port: number; password: string };
      becomes: PubsubElement;
    };
  }
}
