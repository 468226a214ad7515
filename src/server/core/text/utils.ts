import { sync } from '../../../shared/coroutine.ts';
import * as ids from '../../../shared/ids.ts';
import { kindOf } from '../kind.ts';
import { publish } from '../namespace.ts';
import * as codecs from './codecs.ts';
import { htmlDecode, htmlEncode, htmlEscape } from './html.ts';
import { formatMessage } from './messages.ts';
import { cloneObject, parseObject } from './objects.ts';
import { functArguments } from './parameters.ts';
import { parsePartialDate } from './partial-date.ts';
import { sqlEscape } from './sql.ts';
import * as styles from './style-values.ts';
import { t } from './translate.ts';

type AfterSession<A extends unknown[], R> = {
  (...args: A): R;
  (app: object, ...args: A): R;
};

/** Lets callers put their session before the arguments. */
const afterSession = <A extends unknown[], R>(operation: (...args: A) => R): AfterSession<A, R> =>
  ((...args: unknown[]) =>
    operation(...((kindOf(args[0]) === 'session' ? args.slice(1) : args) as A))) as AfterSession<A, R>;

/**
 * The helpers under the names by which apps know them, and by which others find one for a length: `generateUID24` and
 * `UID36ToUID24` exist for 24, nothing for 30.
 */
export const Utils = {
  sync,

  generateUID20: ids.generateUID20,
  generateUID24: ids.generateUID24,
  generateUID36: ids.generateUID36,
  UID36ToUID20: afterSession(ids.UID36ToUID20),
  UID20ToUID36: afterSession(ids.UID20ToUID36),
  UID36ToUID24: afterSession(ids.UID36ToUID24),
  UID24ToUID36: afterSession(ids.UID24ToUID36),
  encode85: ids.encode85,
  decode85: ids.decode85,
  isGuid: codecs.isGuid,
  hexFull: codecs.hexFull,

  stringToBuffer: codecs.stringToBuffer,
  bufferToString: codecs.bufferToString,
  bufferToBase64: codecs.bufferToBase64,
  base64ToBuffer: codecs.base64ToBuffer,
  toBase64: afterSession(codecs.textToBase64),
  fromBase64: afterSession(codecs.base64ToText),
  bufferToHex: codecs.bufferToHex,
  hexToBuffer: codecs.hexToBuffer,
  bufferToArrayBuffer: codecs.bufferToArrayBuffer,

  t,
  unCamelCase: styles.unCamelCase,
  camelCase: styles.camelCase,
  getStatementValue: styles.getStatementValue,
  decodeUA: styles.decodeUA,
  replaceParameter: styles.replaceParameter,
  replaceNoDollarParams: styles.replaceNoDollarParams,
  replaceObjProps: styles.replaceObjProps,

  parsePartialDate,
  cloneObject,
  parseObject,
  htmlEncode,
  htmlDecode,
  htmlEscape,
  sqlEscape,
  formatMessage,
  functArguments,
};
publish('Utils', Utils);
