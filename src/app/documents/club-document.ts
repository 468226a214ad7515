import { documentsOf } from '../../server/documents/define.ts';
import { refused, tooLong } from '../rules/refusals.ts';
import { longestText } from '../schema/lengths.ts';

/**
 * The form that all of the club's documents have. A class adds what is its own, and calls others through `CVDB`:
 *
 *     export class Evento extends documentOf(Eventi, {
 *       derived: { Nickname: text },
 *       remote: { getNumeroTT: { takes: { codice: 'vc' }, gives: 'i' } },
 *     }) {
 *       override onInserting(): void {
 *         if (this.inserted) fillEmpty<Evento>(this, { Stato: vltStatoEventi.InCorso });
 *       }
 *       override *afterLoad(alreadyLoaded: boolean): Waiting<void> {
 *         const member = alreadyLoaded ? undefined : yield* shownMember(this.app!, this.IDUtente);
 *         if (member) this.Nickname = member.NickName;
 *       }
 *       static *getNumeroTT(app: Session, codice: string): Waiting<number> { … }
 *     }
 *
 * Phones load and save all of them in their cloud session, where `onSave` runs. A method listed in `remote` runs there,
 * too. A phone that gets no answer asks again, so whatever a save or such a method does has to bear that. Code that only the
 * app process may have stands in app/cloud/; how it comes to the classes says `cloud.ts`.
 */
export const documentOf = documentsOf('DBCorvalle', {
  allowRemoteCall: true,
  longestText,
  missingText: 'Campo obbligatorio',
  tooLongText: tooLong,
  failedText: refused,
});

/** Sets what nobody has set yet: what is missing, empty, 0 or false. */
export function fillEmpty<D extends object>(doc: D, values: Partial<D>): void {
  for (const name of Object.keys(values) as (keyof D)[]) if (!doc[name]) doc[name] = values[name]!;
}
