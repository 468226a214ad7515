import { encodeMarkup } from '../../../shared/markup.ts';
import { resources } from '../../resources.ts';
import { settings } from '../../settings.ts';
import { contacts, vltLocation } from '../../values/club-lists.ts';

/** The club's two venues: in what their tabs differ. Whoever runs another club changes addresses and texts here. */

export const quarzeno = {
  code: vltLocation.Quarzeno,
  tab: 'TabQuarzeno',
  title: settings.venues.Quarzeno,
  icon: 'icon-collina',
  segment: settings.venues.Quarzeno.toUpperCase(),
  map: 'dmEventiQuarzeno',
  template: 'TemplateQuarzeno',
  rowInfo: 'InfoB',
  about: 'cntInfoQZ',
  aboutText: 'txtInfoQuarzeno',
  divider: 'cntDividerQZ',
  trails: 'ifrQuarzeno',
  picture: resources.imgQuarzeno,
  phone: contacts.numero2,
  email: contacts.club,
  website: 'https://www.example.org/quarzeno/come-arrivare',
  video: 'https://www.example.org/quarzeno/video',
  trailMap: resources['sentieri-quarzeno'],
  description:
    `<p><b>${encodeMarkup(settings.venues.Quarzeno)}</b> è il campo del club: tre ettari di collina con tracciati curati da noi, per mountain bike ed e-bike, dal primo giro in bici ai salti.</p>` +
    '<p><b>Negli orari di apertura: corsi di guida, prove di bici, uscite di gruppo e allenamenti.</b></p>' +
    '<p>Ingresso<br>Giornaliero: 5 €<br>Annuale: 40 €<br>(gli orari di apertura sono in INFO)</p>',
} as const;

export const valdessa = {
  code: vltLocation.Valdessa,
  tab: 'TabValdessa',
  title: settings.venues.Valdessa,
  icon: 'icon-montagna',
  segment: settings.venues.Valdessa.toUpperCase(),
  map: 'dmEventiValdessa',
  template: 'TemplateValdessa',
  rowInfo: 'Info',
  about: 'cntInfoR',
  aboutText: 'txtInfoValdessa',
  divider: 'cntDividerR',
  trails: 'ifrValdessa',
  picture: resources.imgValdessa,
  phone: contacts.numero1,
  email: contacts.valdessa,
  website: 'https://www.example.org/valdessa/come-arrivare',
  video: 'https://www.example.org/valdessa/video',
  trailMap: resources['sentieri-valdessa'],
  description:
    `<p><b>${encodeMarkup(settings.venues.Valdessa)}</b>: una foresta demaniale ai margini del parco nazionale, con una rete di sentieri costruita dal club e aperta a tutti.</p>` +
    '<p><b>Nel fine settimana navetta dalla piazza della chiesa alle 9.00, alle 11.00 e alle 14.30.</b></p>' +
    '<p>(Per orari e prenotazioni della navetta guarda le singole attività in calendario)</p>',
} as const;

export type Venue = typeof quarzeno | typeof valdessa;

export function callTo({ phone }: Venue): string {
  const number = phone.replaceAll(' ', '');
  return `tel:${number.startsWith('+') ? '' : '+39'}${number}`;
}
export const mailTo = ({ email }: Venue): string => `mailto:${email}`;
