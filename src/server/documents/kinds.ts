import { kindOf } from '../core/kind.ts';
import type { Collection } from './collection.ts';
import type { Document } from './document.ts';

export const isDocument = (value: unknown): value is Document => kindOf(value) === 'document';

export const isCollection = (value: unknown): value is Collection<any> => kindOf(value) === 'collection';
