import { describe } from 'vitest';
import { findProgram } from './programs.ts';

/** For tests that need a program. Without it they are left out, but never where a green run has to mean something. */
export function describeWith(program: string, debianPackage: string): typeof describe | typeof describe.skip {
  if (findProgram(program) || process.env['CI'] === 'true') return describe;
  console.warn(`There is no ${program}: its tests are left out. Install the package ${debianPackage}.`);
  return describe.skip;
}
