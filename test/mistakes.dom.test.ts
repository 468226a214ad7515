import { afterEach, expect, test, vi } from 'vitest';
import { install } from '../src/client/ion/install.ts';
import '../src/server/datamap/register.ts';
import { publish } from '../src/server/core/namespace.ts';
import { state } from '../src/server/core/process/state.ts';
import { Session, setSessionClass } from '../src/server/core/session/session.ts';
import { screen } from '../src/server/core/ui/view.ts';
import { MainPage } from '../src/server/navigation/main-page.ts';
import type { DataMap } from '../src/server/datamap/datamap.ts';
import type { Database } from '../src/server/database/database.ts';
import { breathe, type Waiting } from '../src/shared/coroutine.ts';
import type { Requirements } from '../src/shared/wire/element-config.ts';
import { FakeServer } from './setup/client.ts';
import { FakeClient, startProcess, turns } from './setup/session.ts';

afterEach(() => {
  delete state.logger;
});

const line = { class: 'Container', name: 'line' };
const books = { class: 'DataMap', name: 'books', autoLoad: true };

interface Shelf {
  books: DataMap;
}

const showing =
  (tree: object[], onLoad?: (shelf: Shelf) => void) =>
  (app: Session): void => {
    const Screen = class extends screen(tree as []) {
      static override requirements: Requirements = {
        'objects/ion/kit-$ionPlatform': { type: 'cs', name: 'kit' },
      };
      override *onLoad(): Waiting<void> {
        yield* breathe();
        onLoad?.(this as unknown as Shelf);
      }
    };
    publish('Test.Shelf', Screen);
    app.show(Screen);
  };

test.each<[string, ((app: Session) => void) | undefined, RegExp | undefined]>([
  ['a session that opens no screen', undefined, /^No screen shows, since no onStart opens one/],
  [
    'a screen that nobody has published',
    (app) => app.getDefaultInstance(MainPage).push('Nowhere'),
    /There is no screen Nowhere: no file that register.ts imports publishes it/,
  ],
  ['a misspelt widget', showing([{ class: 'Buton' }]), /Class Buton not found: .*"screen":"Test.Shelf"/],
  [
    'a look that does not exist',
    (app) => {
      app.theme['ionPlatform'] = 'mdd' as 'md';
      showing([line])(app);
    },
    /kit-mdd did not load: .* requirements and the theme .*"screen":"Test.Shelf"/,
  ],
  [
    'a data map with a misspelt element',
    showing([line, { ...books, template: 'lnie' }]),
    /The data map books of Test.Shelf: no element is called lnie/,
  ],
  [
    'a data map without a query',
    showing([books]),
    /^The data map books of Test.Shelf has autoLoad, but no query after onLoad/,
  ],
  [
    'a data map without a database',
    showing([{ ...books, query: 'select 1' }]),
    /^The data map books of Test.Shelf has autoLoad, but no database after onLoad/,
  ],
  [
    'only what is wrong: a data map that gets its query late',
    showing([books], ({ books }) => {
      books.beforeLoad = () => true; // it skips the rest
      books.query = 'select 1';
      books.dataStore = { schema: {} } as Database;
    }),
    undefined,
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
  install();
  page.frame.loadScript = page.frame.loadCss = (address) =>
    void setImmediate(() => page.frame.reqComplete(address, address.endsWith('mdd')));
  const screens = client.commandsSince(0).filter(({ id }) => id === 'ov');
  page.send(...structuredClone(screens));
  await turns(5);
  await client.send(...page.events());
  const lines = log.mock.calls.map(([, text, , data]) => `${text} ${JSON.stringify(data)}`);
  expect(lines).toEqual(line ? [expect.stringMatching(line)] : []);
});
