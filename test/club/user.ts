import { expect, vi } from 'vitest';
import type { ClubSession } from '../../src/app/session.ts';
import type { Child } from '../../src/server/core/ui/rem-elem.ts';
import type { View } from '../../src/server/core/ui/view.ts';
import { FakeClient, turns } from '../setup/session.ts';

/** Somebody with the app in hand, who waits for what comes of each step. */
export class ClubUser extends FakeClient {
  get app(): ClubSession {
    return this.session as ClubSession;
  }
  /** Waits for the screen on top, until somebody with a page would see it and could use it. */
  async top<V extends View>(name: string): Promise<V> {
    await vi.waitFor(() => {
      const { main } = this.app;
      expect(main.getActivePage()?.className).toBe(name);
      expect(this.sees(main.getActivePage()!)).toBe(true);
    });
    await turns(); // what it shows at first stands
    return this.app.main.getActivePage() as V;
  }
  /** A page comes to the front some time after it has opened. What opens over the pages shows at once. */
  private sees(view: View): boolean {
    const { elements, selectedPage } = this.app.main.viewcontainer;
    const place = elements!.indexOf(view as unknown as Child);
    return place < 0 || place === selectedPage;
  }
  async press({ id: obj }: { id: string }): Promise<void> {
    await this.send({ obj, id: 'onClick' });
  }
  async type({ id: obj }: { id: string }, value: unknown, name = 'value'): Promise<void> {
    const error = { name: 'errorText', value: '' }; // a field tells first that the page finds nothing wrong
    await this.send(...[error, { name, value }].map((content) => ({ obj, id: 'chgProp', content })));
  }
  /** Waits for a question or a message and presses one of its buttons; gives what it said. */
  async answer(res: number): Promise<string> {
    const popup = await vi.waitFor(() => {
      const contents = this.commandsSince(0).map(({ cnt }) => cnt as Popup | undefined);
      const open = contents.find(
        (cnt) => cnt?.cbId && cnt.cbId in this.app.popupBoxCallback && cnt.options.type !== 'loading',
      );
      if (!open) throw new Error('Nothing is asked');
      return open;
    });
    await this.send({ id: 'popupBoxReturn', content: { cbId: popup.cbId, res } });
    return popup.options.message;
  }
}

interface Popup {
  cbId: string;
  options: { type: string; message: string };
}
