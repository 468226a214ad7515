/** What a browser says about itself, read from its user-agent text. */

export interface Platform {
  isMobile: boolean;
  operatingSystem: string;
  operatingSystemVersion: string;
  type: 'smartphone' | 'tablet' | 'desktop';
  browserName: string;
  /** A whole number for "IE". */
  browserVersion: string | number;
  /** Name and version in one, as "chrome120". */
  ua: string;
}

const unknown = 'not available';

const mobileMarks = ['Mobile', 'IEMobile', 'Opera Mobi', 'Opera Tablet', 'Tablet', 'Android'];

type Marks = readonly (readonly [name: string, ...marks: string[]])[];

const mobileSystems: Marks = [
  ['android', 'Android'],
  ['windows', 'Windows'],
  ['ios', 'like Mac OS X'],
  ['blackberry', 'BlackBerry', 'BB10', 'RIM'],
];
const desktopSystems: Marks = [
  ['linux', 'Linux'],
  ['windows', 'Windows'],
  ['macos', 'Macintosh'],
];
/** Browsers name their relatives too, so the order matters. */
const browsers: Marks = [
  ['Opera', 'OPR', 'OPiOS', 'Opera'],
  ['Chrome', 'Chrome', 'CriOS'],
  ['Safari', 'Safari'],
  ['Firefox', 'Firefox'],
  ['IE', 'Trident'],
];

/** The last argument is the name that the browser gives itself, for browsers that nobody knows. */
export function readUserAgent(userAgent: string, applicationName: string): Platform {
  const isMobile = mobileMarks.some((mark) => userAgent.includes(mark));
  const operatingSystem =
    named(isMobile ? mobileSystems : desktopSystems, userAgent) ?? firstComment(userAgent);
  const operatingSystemVersion = systemVersion(userAgent, operatingSystem, isMobile) || unknown;
  const found = named(browsers, userAgent) ?? applicationName;
  let browserName = found;
  let browserVersion = versionOf(userAgent, found, operatingSystem, isMobile) || unknown;
  if (isMobile && (operatingSystem === 'ios' || operatingSystem === 'android')) {
    // Web views leave out the browser, and every other browser there is built on the system's own.
    browserName = operatingSystem === 'ios' ? 'Safari' : 'Chrome';
    if (browserVersion === unknown) browserVersion = upTo(operatingSystemVersion, '.') || unknown;
  }
  const version = browserVersion === unknown ? '' : browserVersion;
  return {
    isMobile,
    operatingSystem,
    operatingSystemVersion,
    type: isMobile ? mobileType(userAgent) : 'desktop',
    browserName,
    browserVersion,
    ua: browserName.toLowerCase() + version,
  };
}

const named = (list: Marks, text: string): string | undefined =>
  list.find(([, ...marks]) => marks.some((mark) => text.includes(mark)))?.[0];

/** The text behind the first occurrence of a mark; empty without one. */
function after(text: string, mark: string): string {
  const place = text.indexOf(mark);
  return place < 0 ? '' : text.slice(place + mark.length);
}

/** The text before the first occurrence of a mark; empty without one. */
const upTo = (text: string, mark: string): string => text.slice(0, Math.max(text.indexOf(mark), 0));

function firstComment(userAgent: string): string {
  return userAgent.slice(userAgent.indexOf('(') + 1, Math.max(userAgent.indexOf(';'), 0));
}

/** Blanks beside a removed word stay: the server side has always got them. */
function systemVersion(userAgent: string, system: string, isMobile: boolean): string {
  switch (`${isMobile ? 'mobile' : 'desktop'} ${system}`) {
    case 'mobile android':
      return userAgent.includes('Android;') ? '' : upTo(after(userAgent, 'Android '), ';');
    case 'mobile ios':
      return after(upTo(userAgent, ' like Mac OS X'), 'CPU ')
        .replace('iPhone', '')
        .replace('OS ', '')
        .replaceAll('_', '.');
    case 'mobile windows':
      return upTo(after(userAgent, 'Windows '), ';').replace('Phone', '').replace('NT', '');
    case 'mobile blackberry':
      if (userAgent.includes('BB')) return after(userAgent, 'BB').slice(0, 2);
      return upTo(after(userAgent, 'RIM '), ';').replace('Tablet', '').replace('OS ', '');
    case 'desktop macos': {
      const version = upTo(after(userAgent, 'Mac OS X '), ')');
      return (upTo(version, ';') || version).replaceAll('_', '.');
    }
    case 'desktop windows':
      return upTo(after(userAgent, 'Windows '), ';').replace('NT', '');
    default:
      return '';
  }
}

function mobileType(userAgent: string): 'smartphone' | 'tablet' {
  const text = userAgent.toLowerCase();
  const large = text.includes('android') || text.includes('crosswalk');
  return text.includes('ipad') || (large && !text.includes('mobile')) ? 'tablet' : 'smartphone';
}

function versionOf(userAgent: string, browser: string, system: string, isMobile: boolean): string | number {
  if (browser === 'IE') return Number.parseInt(upTo(after(userAgent, 'Trident/'), '.'), 10) + 4;
  const mark = versionMark(userAgent, browser, system, isMobile);
  const version = mark && upTo(after(userAgent, mark), '.');
  return version || upTo(after(userAgent, browser).slice(1), '.');
}

/** Behind what the version stands; a browser without an entry has it behind its own name. */
function versionMark(userAgent: string, browser: string, system: string, isMobile: boolean): string {
  if (!isMobile) return { Opera: 'OPR/', Safari: 'Version/' }[browser] ?? '';
  if (browser === 'Chrome') return system === 'android' ? 'Chrome/' : 'CriOS/';
  if (browser !== 'Opera' && browser !== 'Safari') return '';
  if (browser === 'Opera' && system === 'ios') return 'OPiOS/';
  return browser === 'Opera' && system === 'android' && userAgent.includes('OPR') ? 'OPR/' : 'Version/';
}
