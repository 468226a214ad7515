/**
 * Reads rule sheets, which set properties of screens and elements for some users only. A sheet is a sequence of blocks,
 * each a selector and its rules:
 *
 *   .guest, #anna @it {
 *     Home.btnDelete.visible: false !important;
 *     *.price.innerText: 'free'
 *   }
 */

/** A condition: "#" and a user, "." and a role, "@" and a language. Any other, such as "*", always holds. */
export interface Term {
  type: string;
  selector: string;
}

/** One alternative of a selector, which holds when all its terms hold. */
export interface SelectorBlock {
  /** The place of the selector in its sheet; the block of its rules has the same. */
  blk: number;
  /** 1 when it names a user, 2 a role, 3 a language, else 4. */
  priority: number;
  andExpr: Term[];
}

export interface Rule {
  /** The name of a view class, or "App" when the rule is for all of them. */
  targetClass: string;
  allClasses: boolean;
  /** The names on the way from the view to the holder of the property. */
  element: string[];
  property: string;
  value: string | boolean;
  /** Only the first value: the app may change it. */
  default: boolean;
  important: boolean;
  /** The place among the rules of a session. */
  index?: number;
}

export interface RuleBlock {
  blk: number;
  rules: Rule[];
}

/** What a sheet says of one selector, as text. Blocks with the same selector are one. */
export interface SheetText {
  selectors: string[];
  rules: string[];
}

export function readSheet(sheet: string): SheetText {
  const text = withoutComments(sheet);
  const blocks = new Map<string, string>();
  for (const head of text.matchAll(/^([^\n{]*)\{/gm)) {
    const selector = head[1]!.replaceAll('}', '').trim(); // the line may begin with the end of the block before
    const from = head.index + head[0].length;
    const end = text.indexOf('}', from);
    const rules = text.slice(from, end < 0 ? undefined : end).replace(/[\r\n\t]/g, '');
    blocks.set(selector, (blocks.get(selector) ?? '') + rules.trim());
  }
  return { selectors: [...blocks.keys()], rules: [...blocks.values()] };
}

/** Keeps the line breaks, since a line opens one block only, and the "//" of addresses. */
const withoutComments = (text: string): string =>
  text
    .replace(/\/\*[^]*?\*\//g, (comment) => comment.replace(/[^\n]/g, ''))
    .replace(/(^|[^\\:])\/\/.*/gm, '$1');

export function selectorBlocks(selectors: string[]): SelectorBlock[] {
  return selectors.flatMap((selector, blk) => {
    const alternatives = selector.split(',').map(termsOf);
    // A comma too many must not give the rules to everybody.
    const written = alternatives.filter((terms) => terms.length);
    return (written.length ? written : [[]]).map((andExpr) => ({
      blk,
      priority: priorityOf(andExpr),
      andExpr,
    }));
  });
}

const termsOf = (alternative: string): Term[] =>
  alternative
    .split(/\s+/)
    .filter(Boolean)
    .map((term) => ({ type: term[0]!, selector: term.slice(1) }));

export function priorityOf(terms: Term[]): number {
  const place = ['#', '.', '@'].findIndex((wanted) => terms.some(({ type }) => type === wanted));
  return place < 0 ? 4 : place + 1;
}

/** Tells what a path of names below `App` leads to. */
export type FindClass = (path: string) => 'view' | 'namespace' | undefined;

/** Reads the rules of each selector. One that can't be read is left out, and reported. */
export function ruleBlocks(
  texts: string[],
  findClass: FindClass,
  warn: (message: string) => void,
): RuleBlock[] {
  return texts.map((text, blk) => {
    const rules: Rule[] = [];
    const written = text.split(';').filter((rule) => rule.trim());
    for (const [place, rule] of written.entries()) {
      const read = readRule(rule.trim(), place, findClass);
      if (typeof read === 'string') warn(read);
      else rules.push(read);
    }
    return { blk, rules };
  });
}

/** Gives the rule, or what is wrong with it. */
function readRule(text: string, place: number, findClass: FindClass): Rule | string {
  const colon = text.indexOf(':');
  const path = text
    .slice(0, Math.max(colon, 0))
    .split('.')
    .map((name) => name.trim());
  const property = path.at(-1);
  const value = text.slice(colon + 1).trim();
  if (colon >= 0 && property && value) {
    for (let walked = 1; walked <= path.length; walked++) {
      const targetClass = path.slice(0, walked).join('.');
      const allClasses = path[walked - 1] === '*';
      const found = allClasses ? 'view' : findClass(targetClass);
      if (!found) return `ACS parse warning: ${targetClass} class doesn't exists in current App ${place}`;
      if (found === 'namespace') continue;
      if (walked === path.length) break; // the class has no property behind it
      const element = path.slice(walked, -1);
      return {
        targetClass: allClasses ? 'App' : targetClass,
        allClasses,
        element,
        property,
        ...readValue(value),
      };
    }
  }
  return `ACS parse warning:"${text}" is an invalid rule`;
}

function readValue(text: string): Pick<Rule, 'value' | 'default' | 'important'> {
  const value = text.replace(/!default|!important/g, '').trim();
  return {
    value: value === 'true' || (value === 'false' ? false : value.replace(/["'|]/g, '')),
    default: text.includes('!default'),
    important: text.includes('!important'),
  };
}
