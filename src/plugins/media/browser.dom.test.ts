import { expect, test, vi } from 'vitest';
import { emulations, type Emulator, type EmulatorRequest } from '../../shared/bridge/emulation.ts';
import './browser.ts';

test('each command hears that there is no microphone, also after the first', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const getUserMedia = vi.fn<() => Promise<never>>(() => Promise.reject(new Error('denied')));
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  const sendEvent = vi.fn<Emulator['sendEvent']>();
  const media = new emulations['Media']!({ sendEvent } as Partial<Emulator> as Emulator) as {
    getDuration(request: Partial<EmulatorRequest>): void;
  };
  const ask = (): Promise<unknown> =>
    new Promise((setError) => media.getDuration({ params: { src: 'a' }, setError }));
  const error = { code: 1, message: 'err' };
  expect([await ask(), await ask()]).toEqual([error, error]);
  expect(sendEvent.mock.calls.map(([{ result }, name]) => [name, result])).toEqual([
    ['Error', error],
    ['Error', error],
  ]);
  vi.unstubAllGlobals();
});
