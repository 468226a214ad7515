import { expect, test } from 'vitest';
import { readUserAgent } from './user-agent.ts';

const webKit = 'AppleWebKit/605.1.15 (KHTML, like Gecko)';
const chromium = 'AppleWebKit/537.36 (KHTML, like Gecko)';
const iPhone = '(iPhone; CPU iPhone OS 16_5 like Mac OS X)';

/** System, its version, type, browser, its version; the version texts keep their leading blanks. */
const agents: [string, boolean, string, string, string, string, string | number][] = [
  [
    `(Windows NT 10.0; Win64; x64) ${chromium} Chrome/120.0.0.0 Safari/537.36`,
    false,
    'windows',
    ' 10.0',
    'desktop',
    'Chrome',
    '120',
  ],
  [
    `(Macintosh; Intel Mac OS X 10_15_7) ${webKit} Version/17.1 Safari/605.1.15`,
    false,
    'macos',
    '10.15.7',
    'desktop',
    'Safari',
    '17',
  ],
  [
    '(Macintosh; Intel Mac OS X 10.15; rv:109.0) Gecko Firefox/115.0',
    false,
    'macos',
    '10.15',
    'desktop',
    'Firefox',
    '115',
  ],
  [
    '(X11; Linux x86_64; rv:109.0) Gecko Firefox/115.0',
    false,
    'linux',
    'not available',
    'desktop',
    'Firefox',
    '115',
  ],
  [
    `(X11; CrOS x86_64) ${chromium} Chrome/120.0.0.0 Safari/537.36`,
    false,
    'X11',
    'not available',
    'desktop',
    'Chrome',
    '120',
  ],
  [
    '(Windows NT 10.0; WOW64; Trident/7.0; rv:11.0) like Gecko',
    false,
    'windows',
    ' 10.0',
    'desktop',
    'IE',
    11,
  ],
  [
    `(Windows NT 10.0; Win64; x64) ${chromium} Chrome/120.0.0.0 Safari/537.36 OPR/106.0.0.0`,
    false,
    'windows',
    ' 10.0',
    'desktop',
    'Opera',
    '106',
  ],
  [
    `${iPhone} ${webKit} Version/16.5 Mobile/15E148 Safari/604.1`,
    true,
    'ios',
    ' 16.5',
    'smartphone',
    'Safari',
    '16',
  ],
  [`${iPhone} ${webKit} Mobile/15E148`, true, 'ios', ' 16.5', 'smartphone', 'Safari', ' 16'],
  [
    `${iPhone} ${webKit} CriOS/120.0.6099.119 Mobile/15E148 Safari/604.1`,
    true,
    'ios',
    ' 16.5',
    'smartphone',
    'Safari',
    '120',
  ],
  [
    `(iPad; CPU OS 12_2 like Mac OS X) ${webKit} Mobile/15E148`,
    true,
    'ios',
    '12.2',
    'tablet',
    'Safari',
    '12',
  ],
  [
    `(Linux; Android 13; Pixel 7) ${chromium} Chrome/116.0.0.0 Mobile Safari/537.36`,
    true,
    'android',
    '13',
    'smartphone',
    'Chrome',
    '116',
  ],
  [
    `(Linux; Android 12; SM-X700) ${chromium} Chrome/116.0.0.0 Safari/537.36`,
    true,
    'android',
    '12',
    'tablet',
    'Chrome',
    '116',
  ],
  [
    '(Android 13; Mobile; rv:109.0) Gecko/117.0 Firefox/117.0',
    true,
    'android',
    '13',
    'smartphone',
    'Chrome',
    '117',
  ],
  [
    '(compatible; MSIE 10.0; Windows Phone 8.0; Trident/6.0; IEMobile/10.0; ARM; Touch; NOKIA; Lumia 920)',
    true,
    'windows',
    ' 8.0',
    'smartphone',
    'IE',
    10,
  ],
  [
    '(BB10; Touch) AppleWebKit/537.10+ (KHTML, like Gecko) Version/10.0.9.2372 Mobile Safari/537.10+',
    true,
    'blackberry',
    '10',
    'smartphone',
    'Safari',
    '10',
  ],
];

test.each(agents)(
  '%s',
  (agent, isMobile, operatingSystem, operatingSystemVersion, type, browserName, browserVersion) => {
    expect(readUserAgent(`Mozilla/5.0 ${agent}`, 'Netscape')).toEqual({
      isMobile,
      operatingSystem,
      operatingSystemVersion,
      type,
      browserName,
      browserVersion,
      ua: browserName.toLowerCase() + browserVersion,
    });
  },
);

test('a browser that nobody knows keeps its own name', () => {
  expect(readUserAgent('Lynx/2.8', 'Lynx')).toMatchObject({
    operatingSystem: '',
    browserName: 'Lynx',
    browserVersion: '2',
    ua: 'lynx2',
  });
});
