import type { Waiting } from '../../../shared/coroutine.ts';
import { getClassByName } from '../../core/namespace.ts';
import { Collection } from '../../documents/collection.ts';
import { newFromJson } from '../../documents/json-read.ts';
import { isCollection, isDocument } from '../../documents/kinds.ts';
import type { CallOptions, DocumentClass } from '../../documents/types.ts';
import type { Document } from '../../documents/document.ts';
import { isDocumentClass, type MethodInfo } from '../methods.ts';
import type { Action, WebApiEndpoint } from './endpoint.ts';

/** Methods that run on a REST server: a POST to the resource, "/" and the method's name, with the arguments by name. */

export function* call(
  endpoint: WebApiEndpoint,
  target: Document | DocumentClass,
  method: string,
  args: readonly unknown[],
  options: CallOptions,
): Waiting<unknown> {
  if (!isDocument(target) && !isDocumentClass(target)) throw new Error('Invalid object');
  const operation = typeof method === 'string' && (target as unknown as Record<string, unknown>)[method];
  if (typeof operation !== 'function') throw new Error('Invalid method');
  const { md = {} } = operation as { md?: MethodInfo };
  const action: Action = { type: 'callMethod', obj: target, method, args, options };
  const path = endpoint.getResourcePath(target, true);
  if (!path) throw new Error(`${target.schema.className}: without its whole key the server can't find it`);
  const content = args.length ? { body: bodyOf(endpoint, args, md, action) } : {};
  const request = { method: 'POST', path: `${path}/${method}`, ...content };
  const { status, body } = yield* endpoint.doHttpRequest(request, action);
  return status === 204 ? undefined : resultOf(endpoint, body, md, action);
}

function bodyOf(
  endpoint: WebApiEndpoint,
  args: readonly unknown[],
  { arguments: declared = [] }: MethodInfo,
  action: Action,
): object {
  if (args.length > declared.length)
    throw new Error(`Too many parameters: expected at most ${declared.length}`);
  return Object.fromEntries(
    args.map((value, i) => {
      const { name, dataType } = declared[i]!;
      if (typeof dataType === 'string')
        return [name, endpoint.convertValueToJSON(value, { datatype: dataType })];
      if (typeof dataType !== 'function') return [name, value];
      if (value === null || value === undefined) return [name, null];
      if (!(value instanceof dataType)) throw new Error(`Type mismatch for parameter '${name}'`);
      const form = endpoint.writingOptions(action);
      return [
        name,
        isCollection(value) ? value.intoJSON({ ...form, asObject: 0 }) : (value as Document).intoJSON(form),
      ];
    }),
  );
}

function resultOf(
  endpoint: WebApiEndpoint,
  body: unknown,
  { returnType, contentType: named }: MethodInfo,
  action: Action,
): unknown {
  if (typeof returnType === 'string') return endpoint.convertValueFromJSON(body, { datatype: returnType });
  const form = endpoint.readingOptions(action);
  if (returnType === Collection) {
    const contentType = (typeof named === 'string' ? getClassByName(named) : named) as DocumentClass;
    return Collection.fromJSON(endpoint.app, body, { ...form, contentType });
  }
  return isDocumentClass(returnType) ? newFromJson(returnType, endpoint.app, body, form) : body;
}
