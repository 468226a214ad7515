import type { ElementOf } from '../../../server/core/ui/definition.ts';
import type { Session } from '../../../server/core/session/session.ts';
import type { Evento } from '../../documents/evento.ts';
import { CVDB } from '../../documents/registry.ts';
import { resources } from '../../resources.ts';
import { numberAndPhotos, timelineRow } from './timeline-row.ts';

/** A past event in a list: its day, a point on the line of time, its picture and what is said of it. */
export const pastEvent = <const T extends string, const H extends string>(template: T, handler: H) =>
  timelineRow(
    { template, letter: '', info: 'Info' },
    { src: resources['CVR-Full-color'] },
    handler,
    [],
    { class: 'IonText', name: 'Autore', className: 'margin-0 font-small' },
    numberAndPhotos('', 'Bikers'),
  );

type Row = ElementOf<ReturnType<typeof pastEvent<string, string>>>;

/** Fills a row whose title the list has filled already. The riders are counted as far as they are loaded. */
export function showPastEvent(app: Session, event: Evento, { DataEvento, Box }: Row): void {
  const { Image, Info } = Box;
  const day = app.locale.moment(event.DaData);
  DataEvento.Data.innerText = day.format('DD/MM');
  DataEvento.Anno.innerText = day.format('YYYY');
  if (event.FileFoto) Image.src = CVDB.Utils.getFoto(app, event.FileFoto);
  Info.Autore.innerText = `Inviato da ${event.Nickname ?? ''}`;
  const { loaded, length } = event.Partecipanti;
  if (loaded) Info.Container.Bikers.innerText = `${length} bikers`;
  Info.Container.IcoFacebook.visible = Boolean(event.linkFacebook);
}
