import { bridges, type Command, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import type { Contact } from '../../web/phone/services.ts';
import { changed, filled } from './merge.ts';

/** The phone's address book. */

const usualFields = [
  ...['id', 'name', 'nickname', 'phoneNumbers', 'emails'],
  ...['addresses', 'organizations', 'birthday', 'photos', 'urls'],
];

/** By the plugin's code, which some failures are by themselves; what has none is not known. */
const errorTexts: Record<number, string> = {
  0: 'unknown error',
  1: 'invalid argument',
  2: 'timeout',
  3: 'pending operation',
  4: 'io error',
  5: 'not supported',
  20: 'permission denied',
};

const telling =
  (command: (params: any) => Promise<unknown>): Command =>
  async (params) => {
    try {
      return await command(params);
    } catch (error) {
      const { code = 0 } = typeof error === 'number' ? { code: error } : ((error ?? {}) as { code?: number });
      throw new Error(errorTexts[code] ?? 'error');
    }
  };

/** The phone's own names for the fields that it knows. */
function known(fields: string[]): string[] {
  const table = phone.contacts.fields();
  return fields.filter((field) => Object.hasOwn(table, field)).map((field) => table[field]!);
}

/** The phone looks for the id as for any text, and finds others with it, or everybody when it is empty. */
async function findOne(id: unknown): Promise<Contact | undefined> {
  if (id === undefined || id === null || id === '') return undefined;
  const filter = String(id);
  const found = await phone.contacts.find(known(['id']), { filter, multiple: true });
  return found.find((contact) => String(contact['id']) === filter);
}

const commands = {
  find: telling(async ({ filter, fieldsToReturn, fieldsToMatch }) => {
    const fields: string[] = fieldsToReturn ?? usualFields;
    const found = await phone.contacts.find(fieldsToMatch ? known(fieldsToMatch) : ['*'], {
      filter: filter ?? '',
      multiple: true,
      desiredFields: known(fields),
    });
    return found.map((contact) => Object.fromEntries(fields.map((field) => [field, contact[field]])));
  }),
  create: telling(async ({ info }) => {
    await phone.contacts.save(filled(phone.contacts.create(), info));
    return 'success';
  }),
  read: telling(({ id }) => findOne(id)),
  update: telling(async ({ id, info }) => {
    const contact = await findOne(id);
    if (!contact) return 'not found';
    await phone.contacts.save(changed(contact, info ?? {}));
    return 'success';
  }),
  delete: telling(async ({ id }) => {
    const contact = await findOne(id);
    if (!contact) return 'not found';
    await phone.contacts.remove(contact);
    return 'success';
  }),
  pick: telling(async () => (await phone.contacts.pick()) ?? {}),
} satisfies Commands<'contacts'>;
bridges['Contacts'] = { commands };
