import type { Below, Named } from '../../../server/core/ui/definition.ts';
import type { Collection } from '../../../server/documents/collection.ts';
import { Utente } from '../../documents/utente.ts';
import { isEmail } from '../../rules/email.ts';
import { field } from './editor.ts';

/** What members say of themselves, and of what they want to hear. A screen that has it calls its check `controllaProfilo`. */

const checked = { _on: { onInput: 'controllaProfilo' } } as const;

export const profileFields = [
  field('Nome', 'fldNome', 'Nome', checked),
  field('Cognome', 'fldCognome', 'Cognome', checked),
  field('Nick', 'fldNick', 'Nickname', checked),
  field('Email', 'fldEmail', 'E-mail', { type: 'email', disabled: true }),
] as const;

const heading = <const I extends string, const T extends string>(name: I, text: T) =>
  ({
    class: 'IonItem',
    name,
    type: 'divider',
    color: 'dark',
    children: [{ class: 'IonLabel', name: 'IonLabel', color: 'primary', innerText: text }],
  }) as const;

const toggle = { class: 'IonToggle', name: 'IonToggle', color: 'primary' } as const;

export const publicProfile = [
  heading('DividerInfoPubblico', 'Rendi pubblico il tuo profilo'),
  {
    class: 'IonItem',
    name: 'MostraInformazioni',
    children: [{ class: 'IonLabel', name: 'IonLabel', innerText: 'Mostra informazioni' }, toggle],
  },
] as const;

const notification = <const I extends string>(name: I, title: string, text: string) =>
  ({
    class: 'IonItem',
    name,
    wrapText: true,
    children: [
      {
        class: 'IonLabel',
        name: 'IonLabel',
        innerText: title,
        children: [{ class: 'IonText', name: 'IonText', type: 'p', innerText: text }],
      },
      toggle,
    ],
  }) as const;

export const notifications = [
  heading('DividerNotifiche', 'Ricevi NOTIFICHE per'),
  notification('NotificaEventi', 'Eventi', 'Nuovi eventi, eventi annullati ed eventi conclusi'),
  notification('NotificaUtenti', 'Utenti', 'Registrazione nuovi utenti'),
  notification('NotificaMercha', 'Merchandising', 'Nuovi gadgets'),
  notification('NotificaPartecipa', 'Partecipazioni', 'Partecipazioni agli eventi'),
  notification('NotificaterzoTempo', 'Terzo Tempo', 'Partecipazioni al terzo tempo'),
  notification('NotificaPrenotazioni', 'Prenotazioni', 'Prenotazioni di gadget da parte degli utenti'),
  notification('NotificaGiri', 'Giri', 'Nuovi giri'),
  notification('NotificaNews', 'News', 'Nuove news'),
  notification('NotificaVideo', 'Video', 'Nuovi Video'),
] as const;

/** The member, whose document becomes the map's when the screen loads. */
export const profileMap = {
  class: 'Collection',
  name: 'dmUtente',
  of: () => Utente,
  fills: {
    'fldNome.value': 'Nome',
    'fldCognome.value': 'Cognome',
    'fldNick.value': 'NickName',
    'fldEmail.value': 'Email',
  },
} as const;

const columns = {
  MostraInformazioni: 'MostraProfilo',
  NotificaEventi: 'NotifEventi',
  NotificaUtenti: 'NotifUtenti',
  NotificaMercha: 'NotifMercha',
  NotificaPartecipa: 'NotifPartecipa',
  NotificaterzoTempo: 'NotifTT',
  NotificaPrenotazioni: 'NotifPrenota',
  NotificaGiri: 'NotifGiri',
  NotificaNews: 'NotifNews',
  NotificaVideo: 'NotifVideo',
} as const;

type Fields = Named<Below<(typeof profileFields)[number]>>;
type Switches = Pick<
  Named<(typeof notifications)[number] | (typeof publicProfile)[number]>,
  keyof typeof columns
>;

/** The toggles have one name in common, so the screen binds them when it loads. */
export function bindSwitches(screen: Switches & { readonly dmUtente: Collection<Utente> }): void {
  for (const [item, column] of Object.entries(columns)) {
    screen.dmUtente.schema!.columns[column]!.addElement(screen[item as keyof Switches].IonToggle, 'checked');
  }
}

/** Whether what the fields hold can be saved. */
export const isComplete = ({ fldEmail, fldNome, fldCognome, fldNick }: Fields): boolean =>
  isEmail(fldEmail.value as string) && [fldNome, fldCognome, fldNick].every(({ value }) => Boolean(value));
