import { createRequire } from 'node:module';
import { publish } from '../core/namespace.ts';

type HtmlParser = typeof import('cheerio');

/** The HTML parser: what `new` gives is the parser itself. It takes a quarter of a second to load, so the first use does it. */
export const Cheerio = function () {
  return createRequire(import.meta.url)('cheerio') as HtmlParser;
} as unknown as new (app?: unknown) => HtmlParser;
publish('Cheerio', Cheerio);
