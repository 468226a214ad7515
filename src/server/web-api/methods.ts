import { kindOf } from '../core/kind.ts';
import type { DataType } from '../core/locale/datatypes.ts';
import type { DocumentClass } from '../documents/types.ts';

/** What a method tells of itself under `md`, as far as it is known. */
export interface MethodInfo {
  /** A data type, a document class or `Collection`. */
  readonly arguments?: readonly {
    readonly name: string;
    readonly dataType?: DataType | (abstract new (...args: any[]) => object);
    readonly contentType?: unknown;
  }[];
  readonly returnType?: DataType | object;
  /** The class of a collection's documents. */
  readonly contentType?: unknown;
  /** The method takes a callback behind its arguments, or is written as a star method. */
  readonly async?: boolean;
}

export const isDocumentClass = (value: unknown): value is DocumentClass =>
  typeof value === 'function' && kindOf(value.prototype) === 'document';
