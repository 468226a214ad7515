import type { PropertyChange, UiEvent } from '../../../shared/wire/ui-event.ts';

/** What the guests of a shared session may not do, whatever their own browser lets them. */

const changes = new Set(['onChange', 'onInput', 'chgData']);
const values = new Set(['value', 'checked', 'disabled', 'readOnly', 'readonly']);

/** @param role that of the guest: "ro" may only watch */
export function isBeyondGuests(role: string, kind: string | undefined, { id, content }: UiEvent): boolean {
  if (kind === 'session') return id === 'closeAllGuests' || id === 'chgProp'; // only the owner speaks for the call
  if (role !== 'ro') return false;
  return (
    changes.has(id) || (id === 'chgProp' && values.has((content as PropertyChange | undefined)?.name ?? ''))
  );
}
