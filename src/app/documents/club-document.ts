import { documentsOf } from '../../server/documents/define.ts';

/** Declares a class of the club's documents. Phones load and save all of them in their cloud session. */
export const documentOf = documentsOf('DBCorvalle', { allowRemoteCall: true });
