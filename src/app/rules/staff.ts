import { vlRuolo } from '../values/club-lists.ts';

/** Nobody is, once the member has logged out: screens go on for a moment. */
export const isStaff = (member: { readonly Ruolo: string | null } | null | undefined): boolean =>
  member?.Ruolo === vlRuolo.Amministratore;
