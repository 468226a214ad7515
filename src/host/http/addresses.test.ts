import type { IncomingMessage } from 'node:http';
import { expect, test, vi } from 'vitest';
import { callerAddress } from './addresses.ts';

test('a server in front that is not known as one is told once', () => {
  const logged = vi.spyOn(console, 'log').mockReturnValue();
  const headers = { 'x-forwarded-for': '192.0.2.7, 192.0.2.8' };
  const request = { headers, socket: { remoteAddress: '::ffff:10.0.0.1' } } as unknown as IncomingMessage;
  expect(callerAddress(request, true)).toBe('192.0.2.8');
  expect(logged).not.toHaveBeenCalled();
  for (const _ of [1, 2]) expect(callerAddress(request, false)).toBe('10.0.0.1');
  expect(logged.mock.calls).toEqual([[expect.stringContaining('BEHIND_PROXY=true')]]);
  logged.mockRestore();
});
