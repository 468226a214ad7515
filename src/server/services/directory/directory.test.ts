/*
 * Puts the directory operations to a test server, first over a direct connection and then by way
 * of a connector. Most tests share one server and one ActiveDirectory, opened before the first and
 * stopped after the last; `outcome` makes the result of an operation awaitable. The connector test
 * has no second program: `connect` wires the host to a list of requests, and the test answers the
 * login by running the received command on the direct directory.
 */
import type { Entry } from 'ldapts';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startDirectory, type TestDirectory } from '../../../../test/setup/directory.ts';
import { describeWith } from '../../../../test/setup/describe-with.ts';
import { outcome } from '../../../../test/setup/waiting.ts';
import { Connectors } from '../../../host/sockets/connectors.ts';
import type { ConnectorRequest } from '../../../shared/wire/parent-message.ts';
import { setHost } from '../../core/host.ts';
import { handleMessage } from '../../core/process/start.ts';
import '../register.ts';
import { ActiveDirectory } from './directory.ts';

const app = { id: 's1' };
const cns = (entries: Entry[]): unknown[] => entries.map(({ cn }) => cn);

/** The messages between an app and its connectors, without the sockets. */
function connect(): { requests: ConnectorRequest[]; answer: (data: object) => void } {
  const requests: ConnectorRequest[] = [];
  // What a connector replies comes back into the process as a "ccm" message, the same type that
  // carries requests out below.
  const connectors = new Connectors((cnt) => handleMessage({ type: 'ccm', cnt }));
  const office = {
    name: 'office',
    key: 'right',
    send: (request: ConnectorRequest) => void requests.push(request),
  };
  connectors.add(office);
  setHost({
    mode: 'process',
    // Only "ccm" messages go on to the connectors; others are dropped here.
    send: (message) => message.type === 'ccm' && connectors.request(message.cnt),
    exit() {},
    install() {},
  });
  return {
    requests,
    // The reply carries the "cbid" of the newest request. So `answer` has to be called before
    // another request goes out, and fails if there was none.
    answer: (data) => connectors.reply(office, requests.at(-1)!.data['cbid'] as string, data),
  };
}

describeWith('slapd', 'slapd')('a directory', () => {
  let server: TestDirectory;
  let directory: ActiveDirectory;
  beforeAll(async () => {
    server = await startDirectory();
    // No username is set, so searches bind without a name, and a login name with "@" is used for
    // the bind without a search.
    directory = new ActiveDirectory(app, { url: server.url, baseDN: server.baseDN });
  });
  // If the server failed to start, `server` is still undefined here.
  afterAll(() => server?.stop());

  // Plain names are searched for first and then bound by their DN, while a DN is bound at once. An
  // empty name or password gives false before anything is sent, and "*" is compared as a literal
  // name, so it finds nobody.
  test.each([
    ['anna', 'segreta', true],
    ['anna@club.test', 'segreta', false], // nobody is set to search: the name goes there as it stands
    ['uid=anna,dc=club,dc=test', 'segreta', true],
    ['anna', 'altra', false],
    ['anna', '', false],
    ['', 'segreta', false],
    ['*', 'segreta', false],
    ['nobody', 'segreta', false],
  ])('"%s" with the password "%s" is let in: %s', async (name, password, expected) => {
    // A refusal may also come as an error: a server can reject a name that is no DN with something
    // other than wrong credentials, and `authenticate` then throws. Here both count as not let in.
    const answer = outcome(directory.authenticate(name, password)).catch(() => false);
    expect(await answer).toBe(expected);
  });

  test('names are no patterns', async () => {
    for (const name of ['*', 'a)(cn~x', 'nobody', '']) {
      // As filter text, "*" would match everybody and the parentheses would change the filter.
      // Names go into equality filters as values instead; the empty one is answered without a
      // search.
      expect(await outcome(directory.findUser(name))).toBeUndefined();
    }
    expect(await outcome(directory.findUser('Eva (staff)'))).toMatchObject({ uid: 'eva' });
    // Without `attributes` in the options only a fixed list is asked for, and the password isn't
    // in it.
    expect(await outcome(directory.findUser('anna'))).not.toHaveProperty('userPassword');
  });

  test('groups count with those within them', async () => {
    expect(await outcome(directory.isUserMemberOf('anna', 'staff'))).toBe(true);
    expect(await outcome(directory.isUserMemberOf('eva', 'staff'))).toBe(false);
    // The order follows the levels: the first search finds guides, which lists Anna, the second
    // finds staff, which lists guides.
    expect(cns(await outcome(directory.getGroupMembershipForUser('anna')))).toEqual(['guides', 'staff']);
    expect(cns(await outcome(directory.getGroupMembershipForGroup('guides')))).toEqual(['staff']);
    // Staff lists a group, not Anna herself; she is found by opening guides.
    expect(cns(await outcome(directory.getUsersForGroup('staff')))).toEqual(['Anna']);
    expect(await outcome(directory.groupExists('staff'))).toBe(true);
    expect(await outcome(directory.userExists('staff'))).toBe(false);
  });

  test('callbacks stand behind the last argument that is given', async () => {
    // The callback is the only argument here, so it must not be taken for the options.
    const users = await new Promise((done) => directory.findUsers((found) => done(found?.length)));
    const options = { filter: '(cn=*a*)', attributes: ['cn'] };
    const found = await outcome(directory.find(options));
    // The filter applies to users and groups alike. Of the groups, "staff" has an "a" in its name
    // and "guides" has none.
    expect([users, cns(found.users), found.groups.length]).toEqual([2, ['Anna', 'Eva (staff)'], 1]);
    expect(await outcome(directory.getRootDSE())).toMatchObject({ namingContexts: server.baseDN });
  });

  test('what fails is an error, and the next question is answered', async () => {
    // Nothing is expected to listen on this port. The connection opens with the first search, so
    // the error comes from `findUser`, not from the constructor.
    await expect(
      outcome(new ActiveDirectory(app, { url: 'ldap://127.0.0.1:9', baseDN: '' }).findUser('anna')),
    ).rejects.toThrow("The directory ldap://127.0.0.1:9 can't be reached: ECONNREFUSED");
    await expect(outcome(directory.findDeletedObjects())).rejects.toThrow(); // this one has no recycle bin
    // A failed search must not leave the shared connection unusable for the next one.
    expect(await outcome(directory.userExists('anna'))).toBe(true);
  });

  test('a directory that gives fewer entries than it has says so', async () => {
    const careful = await startDirectory('sizelimit 1');
    try {
      const users = new ActiveDirectory(app, { url: careful.url, baseDN: careful.baseDN }).findUsers();
      // The words come from the error's name: "SizeLimitExceededError" loses its ending and is
      // split at the capitals.
      await expect(outcome(users)).rejects.toThrow('refuses: size limit exceeded');
    } finally {
      // This server belongs to this test alone, so it is stopped even when the expectation fails.
      await careful.stop();
    }
  });

  test('is reached through a connector as well', async () => {
    const { requests, answer } = connect();
    const far = new ActiveDirectory(app, { cc: 'office://directory', APIKey: 'right' });
    expect(await outcome(far.authenticate('anna', ''))).toBe(false);
    // The empty password is refused on this side, before the connector hears of it.
    expect(requests).toEqual([]);
    // Not awaited yet: the login settles only after `answer`, while its request is already in the
    // list.
    const login = outcome(far.authenticate('anna', 'segreta'));
    const { cmd, obj, args } = requests[0]!.data as {
      cmd: 'authenticate';
      obj: string;
      args: [string, string];
    };
    expect([cmd, obj]).toEqual(['authenticate', 'ActiveDirectory']);
    answer({ result: await outcome(directory[cmd](...args)) });
    expect(await login).toBe(true);

    far.isUserMemberOf('anna', 'staff', { attributes: ['cn'] }, () => {});
    // Options move from behind the names to the front, and the callback stays here.
    expect(requests[1]!.data['args']).toEqual([{ attributes: ['cn'] }, 'anna', 'staff']);
    far.find(() => {});
    // Left out options become an empty object for `find`, but `findUsers` hands on its arguments
    // as given, here none.
    expect(requests[2]!.data['args']).toEqual([{}]);
    far.findUsers(() => {});
    expect(requests[3]!.data['args']).toEqual([]);
  });
});
