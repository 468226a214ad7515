import { getClassByName } from '../../core/namespace.ts';
import { ServiceTypes, type DocumentClass } from '../../documents/types.ts';
import { isDocumentClass } from '../methods.ts';

/** What a class lets strangers do with its documents, also with those that are children of others. */

export const isPublished = ({ schema }: DocumentClass): boolean =>
  schema.services.includes(ServiceTypes.webAPI);

export const mayRead = (documentClass: DocumentClass): boolean =>
  isPublished(documentClass) && documentClass.schema.webApiReadAllowed;

export const mayWrite = (documentClass: DocumentClass): boolean =>
  isPublished(documentClass) && documentClass.schema.webApiWriteAllowed;

export function documentClass(name: string): DocumentClass | undefined {
  const found = getClassByName(name);
  return isDocumentClass(found) ? found : undefined;
}
