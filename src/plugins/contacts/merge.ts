import type { Contact } from '../../web/phone/services.ts';

/** How what an app says of a contact becomes the phone's record of it. */

type Entry = Record<string, unknown>;

const fields = ['type', 'value'];
/** The lists of a contact, and what their entries hold beside the phone's own id. */
const lists: Record<string, readonly string[]> = {
  phoneNumbers: fields,
  emails: fields,
  photos: fields,
  urls: fields,
  addresses: ['type', 'streetAddress', 'locality', 'region', 'postalCode', 'country'],
  organizations: ['type', 'name', 'department', 'title'],
};

/** Only the named keys; what is missing is empty. */
const picked = (from: Entry, keys: readonly string[]): Entry =>
  Object.fromEntries(keys.map((key) => [key, from[key] ?? null]));

const newEntry = (entry: Entry, keys: readonly string[]): Entry => ({
  id: null,
  pref: false,
  ...picked(entry, keys),
});

/** Fills an empty contact. One without a name is refused. */
export function filled(empty: Contact, info: Contact): Contact {
  const { name, nickname, birthday } = info;
  if (!name) throw new Error('A new contact needs a name');
  const contact = { ...empty, name: picked(name as Entry, ['givenName', 'middleName', 'familyName']) };
  const entries = Object.entries(lists).map(([list, keys]) => [
    list,
    ((info[list] ?? []) as Entry[]).map((entry) => newEntry(entry, keys)),
  ]);
  return {
    ...contact,
    nickname: nickname ?? null,
    birthday: birthday ?? null,
    ...Object.fromEntries(entries),
  };
}

/** Changes and adds what the app names; nothing is ever removed. */
export function changed(contact: Contact, info: Contact): Contact {
  const result = { ...contact };
  // The phone makes the name that it shows of the new one.
  if (info['name']) Object.assign(result, { name: { ...(info['name'] as Entry) }, displayName: null });
  for (const key of ['nickname', 'birthday']) if (key in info) result[key] = info[key] ?? null;
  for (const [list, keys] of Object.entries(lists)) {
    if (info[list]) result[list] = changedList(contact[list], info[list] as Entry[], keys);
  }
  return result;
}

/** An entry with an id means the stored one with the same id, or nothing; one without an id is new. */
function changedList(stored: unknown, entries: Entry[], keys: readonly string[]): Entry[] {
  const result = ((stored ?? []) as Entry[]).map((entry) => ({ ...entry }));
  const { length } = result;
  for (const entry of entries) {
    if (!('id' in entry)) result.push(newEntry(entry, keys));
    else {
      const at = result.findIndex(({ id }, i) => i < length && id === entry['id']);
      for (const key of keys) if (at >= 0 && key in entry) result[at]![key] = entry[key];
    }
  }
  return result;
}
