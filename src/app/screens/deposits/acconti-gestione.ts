import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { Acconto } from '../../documents/acconto.ts';
import { CVDB } from '../../documents/registry.ts';
import type { Utente } from '../../documents/utente.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { saveFailed } from '../../popups/dialogs.ts';
import { field, saveButton } from '../shared/editor.ts';
import { page } from '../shared/page.ts';

const tree = [
  page(
    'IonNavlbar',
    'Nuovo acconto',
    [
      {
        class: 'IonList',
        name: 'IonList',
        className: 'narrow',
        children: [
          field('Evento', 'fldEvento', 'Evento', { disabled: true }),
          field('Biker', 'fldUtente', 'Biker', { disabled: true }),
          field('Prezzo', 'fldImporto', 'Importo', { type: 'number', step: 0.01 }),
          field('Descrizione', 'fldDescrizione', 'Descrizione', { type: 'textarea', rows: 10 }),
        ],
      },
    ],
    saveButton,
  ),
  {
    class: 'Collection',
    name: 'dmAcconto',
    of: () => Acconto,
    fills: { 'fldImporto.value': 'Importo', 'fldDescrizione.value': 'Descrizione' },
  },
] as const satisfies readonly Definition[];

/** Records what a member pays in advance for an event, or corrects it. */
export class AccontiGestione extends clubScreen(tree) implements HandlersOf<typeof tree> {
  declare biker: Utente;

  override onLoad({ acconto, evento, biker }: Routes['AccontiGestione']): void {
    this.biker = biker;
    this.fldEvento.value = evento.Titolo;
    this.fldUtente.value = biker.NickName;
    this.dmAcconto.document = acconto ?? this.newDeposit(evento.Codice);
    this.fldImporto.focus();
  }
  private newDeposit(IDEvento: string): Acconto {
    const deposit = new CVDB.Acconto(this.app);
    deposit.inserted = true;
    return Object.assign(deposit, { IDEvento, IDUtente: this.biker.Codice, IDAdmin: this.member.Codice });
  }

  *salva(): Waiting<void> {
    const { Importo } = this.dmAcconto.document!;
    if (yield* this.dmAcconto.save()) {
      this.biker.QuotaEvento = Importo;
      this.pop();
    } else yield* saveFailed(this.app, this.dmAcconto.document);
  }
}
publish('AccontiGestione', AccontiGestione);
