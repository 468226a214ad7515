import { generateUID36 } from '../ids.ts';

/**
 * New content is written beside the old file and takes its place when it is whole. Until then it has a name of this kind:
 * listings leave it out, and a start removes what a process that was killed has left.
 */
export const unfinishedName = (): string => `.${generateUID36()}`;

const guid = /^\.[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;
export const isUnfinished = (name: string): boolean => guid.test(name);

const day = 86_400_000;
/** Whoever wrote it has ended: nobody writes to one file for so long without a pause. */
export const isForsaken = (changed: Date): boolean => Date.now() - changed.getTime() > day;
