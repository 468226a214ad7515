import { expect, test } from 'vitest';
import { completeServer, getDeviceType, withPort } from './addresses.ts';

test.each([
  ['12', 'http://192.168.1.12:8081'],
  ['10.0.0.5', 'http://10.0.0.5:8081'],
  ['10.0.0.5:3000', 'http://10.0.0.5:3000'],
  ['12:3000', 'http://192.168.1.12:3000'],
  ['anna', 'https://anna.ide.test:443'],
  ['anna:3000', 'https://anna:3000'],
  ['https://a.b.c', 'https://a.b.c:443'],
  ['http://a.b.c', 'http://a.b.c:80'],
  ['http://localhost:8081', 'http://localhost:8081'],
])('%s stands for %s', (typed, server) => {
  expect(withPort(completeServer(typed, 'ide.test'))).toBe(server);
});

test.each([
  ['Mozilla (iPad; CPU OS 17)', 'tablet'],
  ['Mozilla (Linux; Android 14) Safari', 'tablet'],
  ['Mozilla (Linux; Android 14) Mobile Safari', 'smartphone'],
  ['Mozilla (iPhone)', 'smartphone'],
])('%s is a %s', (agent, type) => expect(getDeviceType(agent)).toBe(type));
