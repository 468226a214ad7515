import type { ElementOf } from '../../../server/core/ui/definition.ts';
import type { Session } from '../../../server/core/session/session.ts';
import type { Evento } from '../../documents/evento.ts';
import { CVDB } from '../../documents/registry.ts';
import { resources } from '../../resources.ts';

/** A past event in a list: its day, a point on the line of time, its picture and what is said of it. */
export const pastEvent = <const T extends string, const H extends string>(template: T, handler: H) =>
  ({
    class: 'Container',
    name: template,
    className: 'storia-template',
    _on: { onClick: handler },
    children: [
      {
        class: 'Container',
        name: 'DataEvento',
        className: 'storia-data',
        children: [
          { class: 'IonText', name: 'Data', className: 'margin-0 font-weight-600' },
          { class: 'IonText', name: 'Anno', className: 'margin-0 font-small color-vibrant' },
        ],
      },
      {
        class: 'Container',
        name: 'Timeline',
        className: 'timeline-cnt',
        children: [
          { class: 'Container', name: 'line', className: 'timeline' },
          { class: 'Container', name: 'bullet', className: 'timeline-bullet' },
        ],
      },
      {
        class: 'Container',
        name: 'Box',
        className: 'storia-box d-flex',
        style: { padding: '10px 0' },
        children: [
          {
            class: 'Image',
            name: 'Image',
            className: 'storia-img',
            src: resources['CVR-Full-color'],
            style: { flex: 'none', borderRadius: '6px' },
          },
          {
            class: 'Container',
            name: 'Info',
            style: { flex: '1 1 0%', minWidth: '0', marginLeft: '10px' },
            children: [
              {
                class: 'IonText',
                name: 'TitoloEvento',
                type: 'h5',
                className: 'margin-0 font-weight-600 text-nowrap color-secondary',
              },
              { class: 'IonText', name: 'Autore', className: 'margin-0 font-small text-nowrap' },
              {
                class: 'Container',
                name: 'Container',
                className: 'd-flex justify-content-between',
                children: [
                  { class: 'IonText', name: 'Bikers', className: 'margin-0 font-small color-vibrant' },
                  {
                    class: 'IonIcon',
                    name: 'IcoFacebook',
                    icon: 'camera',
                    className: 'color-vibrant',
                    visible: false,
                  },
                ],
              },
            ],
          },
        ],
      },
    ],
  }) as const;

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
