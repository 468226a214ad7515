import { afterEach, expect, test, vi } from 'vitest';
import { BrowserApp } from '../../test/setup/browser-app.ts';
import { Client } from '../client/runtime/namespace.ts';
import './accelerometer/browser.ts';
import './compass/browser.ts';

afterEach(() => {
  vi.useRealTimers();
  delete Client.clientType;
});

test.each([
  ['accelerometer', 'Acceleration', ['x', 'y', 'z'], -1, 1],
  ['compass', 'Heading', ['magneticHeading', 'trueHeading'], 0, 360],
])('a browser makes up what the %s measures', async (plugin, name, fields, least, most) => {
  const app = new BrowserApp();
  const [answer] = (await app.answers(plugin, `getCurrent${name}`)) as [{ result: any }];
  expect(answer.result.timestamp).toBeInstanceOf(Date);
  vi.useFakeTimers();
  app.tell(plugin, `watch${name}`, { frequency: 10 });
  app.tell(plugin, `watch${name}`);
  vi.advanceTimersByTime(200_000);
  const events = app.events();
  expect(events).toHaveLength(200);
  for (const field of fields) {
    for (const [, measured] of events as [string, any][]) {
      expect(measured[field]).toBeGreaterThanOrEqual(least);
      expect(measured[field]).toBeLessThanOrEqual(most);
      expect(measured[field]).toBe(Number(measured[field].toFixed(2)));
    }
  }
  Client.clientType = 'guest';
  app.tell(plugin, `getCurrent${name}`);
  app.tell(plugin, 'clearWatch');
  app.tell(plugin, `watch${name}`);
  vi.advanceTimersByTime(5000);
  expect(app.sent).toEqual([]);
});
