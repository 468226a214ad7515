import { setTimeout } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { turns } from '../../../test/setup/session.ts';
import { outcome } from '../../../test/setup/waiting.ts';
import type { ConnectorRequest } from '../../shared/wire/parent-message.ts';
import { setHost } from '../core/host.ts';
import { RemotePlugin } from './remote-plugin.ts';

class Printers extends RemotePlugin {
  override serializeObject(printer: { tray: string }): object {
    return { tray: printer.tray };
  }
}

const sent: ConnectorRequest[] = [];
const send = (message: { type: string; cnt?: unknown }): void =>
  void sent.push(JSON.parse(JSON.stringify(message.cnt)) as ConnectorRequest);
const host = { send, exit() {}, install() {} };
let plugin: Printers;

beforeEach(() => {
  sent.length = 0;
  setHost({ mode: 'process', ...host });
  plugin = new Printers({ id: 's1' }, 'office://printers', 'key');
});

const reply = (data: object): void =>
  RemotePlugin.handleResponse({
    type: 'response',
    plugin: 'printers',
    cbid: sent.at(-1)!.data['cbid'] as string,
    data,
  });

test('an object is described once and then named by its index, until it is destroyed', () => {
  const [printer, stranger] = [{ tray: 'A4' }, { tray: 'A5' }];
  const ignore = (): void => {};
  plugin.callMethod(printer, 'print', ['card'], ignore);
  plugin.callMethod(printer, 'stop', undefined, ignore);
  plugin.callMethod('Printers', 'list', [], ignore);
  plugin.destroyObject(printer, ignore);
  plugin.destroyObject(stranger, ignore);
  const cbid = expect.stringMatching(/^.{24}$/) as string;
  const common = { plugin: 'printers', cbid };
  expect(sent[0]).toEqual({
    conn: 'office',
    type: 'remoteCmd',
    key: 'key',
    data: { cmd: 'print', type: 'cm', obj: { tray: 'A4', instanceIndex: 0 }, args: ['card'], ...common },
  });
  expect(sent.slice(1).map(({ data }) => data)).toEqual([
    { cmd: 'stop', type: 'cm', obj: { instanceIndex: '0' }, args: [], ...common },
    { cmd: 'list', type: 'cm', obj: 'Printers', args: [], ...common },
    { type: 'do', obj: { tray: 'A4', instanceIndex: '0' }, ...common },
    { type: 'do', obj: { tray: 'A5' }, ...common },
  ]);
  expect(plugin.instances).toEqual({});
});

test('an answer may hold a result beside an error, and comes once', async () => {
  const answers: unknown[][] = [];
  plugin.callMethod('Printers', 'list', [], (...answer) => void answers.push(answer));
  reply({ result: ['one'], error: 'The other is off' });
  reply({ result: [] });
  expect(answers).toEqual([[['one'], new Error('The other is off')]]);
  const waited = outcome(plugin.callMethod('Printers', 'list'));
  reply({ result: [] });
  expect(await waited).toEqual([]);
});

test('a failure that nobody asked about disturbs nobody', async () => {
  const unheard = vi.fn();
  process.once('unhandledRejection', unheard);
  plugin.callMethod('Printers', 'stop');
  reply({ error: 'Off' });
  await setTimeout(1);
  expect(unheard).not.toHaveBeenCalled();
  process.off('unhandledRejection', unheard);
  const waited = outcome(plugin.callMethod('Printers', 'stop'));
  reply({ error: 'Off' });
  await expect(waited).rejects.toThrow('Off');
});

test('only calls to a connector that goes away fail', async () => {
  const answers: unknown[][] = [];
  const far = new RemotePlugin({ id: 's1' }, 'far://printers');
  for (const one of [plugin, far]) one.callMethod('x', 'y', [], (...answer) => void answers.push(answer));
  RemotePlugin.handleDisconnect({ type: 'disconnect', data: { name: 'office' } });
  expect(answers).toEqual([]);
  await turns();
  expect(answers).toEqual([[undefined, new Error('Remote connector disconnected')]]);
});

test('a page has no connectors, and keys are not shown', () => {
  expect(JSON.stringify(plugin)).not.toContain('key');
  setHost({ mode: 'page', ...host });
  expect(() => new RemotePlugin({ id: 's1' }, 'a://b')).toThrow(
    'Cannot create App.RemotePlugin instance in offline mode',
  );
});
