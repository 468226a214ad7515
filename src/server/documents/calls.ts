import type { Waiting } from '../../shared/coroutine.ts';
import { getClassByName } from '../core/namespace.ts';
import type { Session } from '../core/session/session.ts';
import type { Document } from './document.ts';
import {
  documentServices,
  type DocumentGate,
  type DocumentGateway,
  type WebApiServiceClass,
} from './gateway.ts';
import { isDocument } from './kinds.ts';
import type { DocumentSchema } from './schema.ts';
import type { CallOptions, DocumentClass } from './types.ts';

/** Which other side has a document's data, and how its methods run there. */

/** The server whose web API the class's schema names. */
export function endpointOf(
  app: Session | undefined,
  { webApiData }: DocumentSchema,
): DocumentGateway | undefined {
  return app && webApiData?.endpoint && documentServices.endpoint(app, webApiData.endpoint);
}

/** Names the endpoint of a class, or adds to what is known of it. */
export function defineEndpoint(schema: DocumentSchema, options: Record<string, unknown> | string): void {
  const { app: _, ...given } = typeof options === 'object' ? options : { type: options };
  const data = (schema.webApiData ??= {});
  Object.assign((data.endpoint ??= {}), given);
}

/** Others can't answer: the service's own class is the one that holds without any. */
export function serviceClass(service: WebApiServiceClass | string): WebApiServiceClass {
  const found = (typeof service === 'string' ? getClassByName(service) : service) as
    | WebApiServiceClass
    | undefined;
  const base = documentServices.webApiService;
  if (base && typeof found === 'function' && found.prototype instanceof base) return found;
  throw new Error('webApiService must be a class that extends WebApiService');
}

/** The endpoint of the document's class, else the cloud session of its phone. */
export function gatewayOf(target: Document): DocumentGateway {
  const gateway = target.webApiEndpoint ?? (target.app && documentServices.cloud(target.app));
  if (!gateway)
    throw new Error(`Documents of ${target.schema.className} live elsewhere, and nothing leads there`);
  return gateway;
}

/** What judges the use of the document as long as it lives here. */
export const gateTo = ({ app, class: documentClass }: Document): DocumentGate | undefined =>
  app && documentServices.gate(app, documentClass);

export function* callOn(
  target: Document | DocumentClass,
  app: Session | undefined,
  method: string,
  args: readonly unknown[],
  options: CallOptions,
): Waiting<unknown> {
  const endpoint = isDocument(target) ? target.webApiEndpoint : endpointOf(app, target.schema);
  const gateway = endpoint ?? (app && documentServices.cloud(app));
  if (!gateway) throw new Error(`${method} runs on another side, and nothing leads there`);
  return yield* gateway.call(target, method, args, options);
}

/** The setting of the document's class; for all classes at once it holds on phones only. */
export function runsElsewhere({ class: documentClass, app }: Document, base: DocumentClass): boolean {
  for (let at = documentClass; at !== base; at = Object.getPrototypeOf(at) as DocumentClass) {
    if (Object.hasOwn(at, 'remote')) return Boolean(at.remote);
  }
  // A phone's session may run in one process with its cloud session, which must not be sent anywhere.
  return Boolean(base.remote) && (app?.runsLocally() ?? true);
}
