import { beforeAll, beforeEach, expect, test } from 'vitest';
import { fillRides, RideList } from '../../../../test/datamap/events-screen.ts';
import { FakeClient, startProcess, turns } from '../../../../test/setup/session.ts';
import { useSQLite } from '../../../../test/setup/sqlite.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import { Session, setSessionClass } from '../../core/session/session.ts';

useSQLite();
beforeAll(() => fillRides(3));

class RideSession extends Session {
  override onStart(): void {
    this.show(RideList);
  }
}
beforeEach(() => {
  startProcess();
  setSessionClass(RideSession);
});

test('a list', async () => {
  const client = new FakeClient();
  const c = await client.start();
  await turns(50);
  console.log(JSON.stringify([...c, ...client.commandsSince(0)].slice(c.length), null, 1));
});
