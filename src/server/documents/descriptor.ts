import { getClassByName } from '../core/namespace.ts';
import type { DataType } from '../database/model/datatypes.ts';
import { Collection } from './collection.ts';

/** What a method takes and gives, as its class declares it. */
export interface Signature {
  /** Its own arguments in their order, without session and callback; null where no data type fits. */
  readonly takes?: Readonly<Record<string, DataType | null>>;
  /** A value, a document or a collection of documents; classes go by their dotted names. */
  readonly gives: DataType | { readonly one: string } | { readonly many: string };
}

/** The same as a method tells it under `md`, to whoever has to convert arguments and results. */
export interface MethodDescriptor {
  readonly arguments: readonly { name: string; dataType?: DataType }[];
  /** A data type, a document class or `Collection`. */
  readonly returnType: unknown;
  /** The class of a collection's documents. */
  readonly contentType?: unknown;
  readonly async: true;
}

/** Gives a method its descriptor. That is made on first use, when the classes that it names are there. */
export function describe(method: object, signature: Signature): void {
  let descriptor: MethodDescriptor | undefined;
  Object.defineProperty(method, 'md', { get: () => (descriptor ??= descriptorOf(signature)) });
}

const descriptorOf = ({ takes = {}, gives }: Signature): MethodDescriptor => ({
  arguments: Object.entries(takes).map(([name, dataType]) => (dataType ? { name, dataType } : { name })),
  ...resultOf(gives),
  async: true,
});

function resultOf(gives: Signature['gives']): Pick<MethodDescriptor, 'returnType' | 'contentType'> {
  if (typeof gives === 'string') return { returnType: gives };
  if ('one' in gives) return { returnType: getClassByName(gives.one) };
  return { returnType: Collection, contentType: getClassByName(gives.many) };
}
