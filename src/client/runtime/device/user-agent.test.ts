import { expect, test } from 'vitest';
import { readUserAgent } from './user-agent.ts';

/** User agents; below each its system, the system's version, the type, the browser and its version, blanks included. */
const agents = `
(Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36
  windows| 10.0|desktop|Chrome|120
(Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.1 Safari/605.1.15
  macos|10.15.7|desktop|Safari|17
(Macintosh; Intel Mac OS X 10.15; rv:109.0) Gecko Firefox/115.0
  macos|10.15|desktop|Firefox|115
(X11; Linux x86_64; rv:109.0) Gecko Firefox/115.0
  linux|not available|desktop|Firefox|115
(X11; CrOS x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36
  X11|not available|desktop|Chrome|120
(Windows NT 10.0; WOW64; Trident/7.0; rv:11.0) like Gecko
  windows| 10.0|desktop|IE|11
(Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36 OPR/106.0.0.0
  windows| 10.0|desktop|Opera|106
(iPhone; CPU iPhone OS 16_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/16.5 Mobile/15E148 Safari/604.1
  ios| 16.5|smartphone|Safari|16
(iPhone; CPU iPhone OS 16_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148
  ios| 16.5|smartphone|Safari| 16
(iPhone; CPU iPhone OS 16_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) CriOS/120.0.6099.119 Mobile/15E148 Safari/604.1
  ios| 16.5|smartphone|Safari|120
(iPad; CPU OS 12_2 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148
  ios|12.2|tablet|Safari|12
(Linux; Android 13; Pixel 7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/116.0.0.0 Mobile Safari/537.36
  android|13|smartphone|Chrome|116
(Linux; Android 12; SM-X700) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/116.0.0.0 Safari/537.36
  android|12|tablet|Chrome|116
(Android 13; Mobile; rv:109.0) Gecko/117.0 Firefox/117.0
  android|13|smartphone|Chrome|117
(compatible; MSIE 10.0; Windows Phone 8.0; Trident/6.0; IEMobile/10.0; ARM; Touch; NOKIA; Lumia 920)
  windows| 8.0|smartphone|IE|10
(BB10; Touch) AppleWebKit/537.10+ (KHTML, like Gecko) Version/10.0.9.2372 Mobile Safari/537.10+
  blackberry|10|smartphone|Safari|10
Lynx/2.8
  |not available|desktop|Netscape|not available
`;

test.each([...agents.matchAll(/^(\S.*)\n {2}(.*)$/gm)].map(([, agent, expected]) => [agent!, expected!]))(
  '%s',
  (agent, expected) => {
    const found = readUserAgent(`Mozilla/5.0 ${agent}`, 'Netscape');
    const { operatingSystem, operatingSystemVersion, type, browserName, browserVersion, ua } = found;
    expect([operatingSystem, operatingSystemVersion, type, browserName, browserVersion].join('|')).toBe(
      expected,
    );
    expect(found.isMobile).toBe(type !== 'desktop');
    const known = browserVersion === 'not available' ? '' : browserVersion;
    expect(ua).toBe(`${browserName.toLowerCase()}${known}`);
  },
);

test('the version of the old browser is a number', () => {
  expect(readUserAgent('(Windows NT 10.0; WOW64; Trident/7.0; rv:11.0)', '').browserVersion).toBe(11);
});
