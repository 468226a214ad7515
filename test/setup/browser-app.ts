import { ShellEmulator } from '../../src/client/emulator/shell-emulator.ts';
import type { ShellMessage } from '../../src/shared/bridge/message.ts';

/** An app in a browser, for tests of the plugins' browser sides: it asks as clients do, and keeps what it is told. */
export class BrowserApp {
  readonly sent: ShellMessage[] = [];
  readonly emulator = new ShellEmulator({ onMessage: (message) => void this.sent.push(message) });
  private asked = 0;

  tell(plugin: string, method: string, params?: unknown, cbId?: string): void {
    this.emulator.postMessage({ obj: `device-${plugin}`, id: method, cnt: params, ...(cbId && { cbId }) });
    // The test has imported the plugin's browser side.
    const script = document.querySelector('body > script');
    script?.remove();
    script?.dispatchEvent(new Event('load'));
  }

  /** All answers that have come after `ms` milliseconds. */
  async answers(plugin: string, method: string, params?: unknown, ms = 0): Promise<unknown[]> {
    const cbId = `cb${this.asked++}`;
    this.tell(plugin, method, params, cbId);
    await new Promise((done) => setTimeout(done, ms));
    const contents = this.sent.map(({ content }) => content as { cbId?: string } | undefined);
    return contents
      .filter((content) => content?.cbId === cbId)
      .map((content) => {
        const { cbId: _, ...answer } = content!;
        return answer;
      });
  }

  /** The events since the last look, by their names. */
  events(): [string, unknown][] {
    return this.sent
      .splice(0)
      .filter(({ id }) => id.startsWith('on'))
      .map(({ id, content }) => [id, content]);
  }
}
