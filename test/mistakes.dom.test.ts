import { afterEach, expect, test, vi } from 'vitest';
import '../src/server/datamap/register.ts';
import '../src/server/navigation/main-page.ts';
import { publish } from '../src/server/core/namespace.ts';
import { state } from '../src/server/core/process/state.ts';
import { Session, setSessionClass } from '../src/server/core/session/session.ts';
import { screen } from '../src/server/core/ui/view.ts';
import type { MainPage } from '../src/server/navigation/main-page.ts';
import { FakeServer } from './setup/client.ts';
import { FakeClient, startProcess } from './setup/session.ts';

afterEach(() => {
  delete state.logger;
});

const line = { class: 'Container', name: 'line' };
const showing =
  (...tree: object[]) =>
  (app: Session) => {
    const Screen = class extends screen(tree as []) {};
    publish(`Test.Mistake${app.id}`, Screen);
    return app.show(Screen);
  };

test.each<[string, ((app: Session) => void) | undefined, string]>([
  ['a session that opens no screen', undefined, 'No screen shows, since no onStart opens one'],
  [
    'a screen that nobody has published',
    (app) => (app.getDefaultInstance('Ion.MainPage') as MainPage).push('Nowhere'),
    'There is no screen Nowhere: no file that register.ts imports publishes it',
  ],
  ['a misspelt widget', showing({ class: 'Buton' }), 'Class Buton not found'],
  [
    'a data map with a misspelt element',
    showing(line, { class: 'DataMap', name: 'books', template: 'lnie' }),
    'The data map books: no element is called lnie',
  ],
])('%s ends in a line of the log', async (_, begin, line) => {
  const log = vi.fn();
  startProcess();
  state.logger = { log };
  setSessionClass(
    begin
      ? class extends Session {
          override onStart(): void {
            begin(this);
          }
        }
      : Session,
  );
  const client = new FakeClient();
  await client.start();
  const page = new FakeServer();
  const screens = client.commandsSince(0).filter(({ id }) => id === 'ov');
  page.send(...structuredClone(screens));
  await client.send(...page.events());
  expect(log.mock.calls.map(([, text]) => text)).toEqual([expect.stringContaining(line)]);
});
