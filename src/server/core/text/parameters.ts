import { writtenMethod } from '../../../shared/waiting-methods.ts';

type Method = Parameters<typeof writtenMethod>[0];

/**
 * The names of a method's parameters, by which callers fill them and tell methods that answer later: the callback comes
 * last and is named "_resumer" or "callback". A waiting method takes one that its own code does not declare.
 */
export function functArguments(method: Function): string[] {
  const written = writtenMethod(method as Method);
  const source = Function.prototype.toString.call(written).replace(/\/\*[^]*?\*\/|\/\/.*|\s/g, '');
  // A build may write "a=>" for "(a)=>".
  const list = /^([\w$]+)=>/.exec(source) ?? /\((.*?)\)(?:\{|=>)/.exec(source);
  const names = (list?.[1] ?? '').split(',').map((parameter) => parameter.split('=')[0]!);
  return [...names.filter(Boolean), ...(written === method ? [] : ['_resumer'])];
}
