import type { Checked } from '../../../server/core/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { eventRow } from '../shared/event-row.ts';
import { column, columnWidth } from '../shared/page.ts';
import { tabPage } from './header.ts';
import { callTo, mailTo, type Venue } from './venues.ts';

const contact = <const N extends string>(name: N, innerText: string, opens: string) =>
  ({
    class: 'IonText',
    name,
    innerText,
    opens,
    textColor: 'primary',
    className: 'margin-bottom-10',
    style: { textDecoration: 'underline' },
    _on: { onClick: 'contatta' },
  }) as const;

const segmentButton = <const N extends string>(name: N, label: string, className = '') =>
  ({
    class: 'IonSegmentButton',
    name,
    label,
    className: `font-bold ${className}`,
    _on: { onClick: 'mostraParte' },
  }) as const;

const heading = (innerText: string) => ({ class: 'IonText', className: 'font-bold', innerText }) as const;

const openingDay = (day: string) =>
  ({
    class: 'Container',
    className: 'd-flex justify-content-between',
    children: [
      { class: 'IonText', className: 'margin-0', innerText: day },
      { class: 'IonText', className: 'margin-0', innerText: '09.00 - 17.00' },
    ],
  }) as const;

export const openingHours = {
  class: 'Container',
  name: 'cntOrariApertura',
  className: 'margin-bottom-20',
  children: [
    heading('Orari di apertura'),
    openingDay('Sabato'),
    openingDay('Domenica'),
    {
      class: 'IonText',
      innerText:
        "Gli utenti verranno avvisati riguardo ad eventuali aperture infrasettimanali tramite le News presenti sull'App.",
    },
  ],
} as const;

/** The tab of a venue: its events, its trails and what one has to know, of which one part shows at a time. */
export const venueTab = <const V extends Venue, const H extends readonly unknown[]>(
  venue: V,
  hours: H & Checked<H>,
) => {
  const s: V['code'] = venue.code;
  return {
    class: 'IonTab',
    name: venue.tab as V['tab'],
    title: venue.title,
    icon: venue.icon,
    children: [
      tabPage(
        [],
        [
          {
            class: 'Container',
            name: `cntPrincipale${s}`,
            style: columnWidth,
            children: [
              {
                class: 'Container',
                name: venue.about as V['about'],
                className: 'padding-horizontal',
                children: [{ class: 'IonText', name: venue.aboutText as V['aboutText'] }],
              },
              {
                class: 'Container',
                name: venue.divider as V['divider'],
                visible: false,
                style: { height: '2px', backgroundColor: '#e5550c' },
              },
              {
                class: 'IonList',
                name: 'IonList',
                children: [
                  eventRow(venue.template as V['template'], s, venue.rowInfo as V['rowInfo'], venue.picture),
                ],
              },
            ],
          },
          {
            class: 'Container',
            name: `cntTrails${s}`,
            visible: false,
            style: { height: '100%' },
            children: [
              {
                class: 'Iframe',
                name: venue.trails as V['trails'],
                title: `I sentieri di ${venue.title}`,
                className: 'ifrTrail',
                style: { border: '0', width: '100%' },
              },
            ],
          },
          {
            class: 'Container',
            name: `cntInfo${s}`,
            visible: false,
            children: [
              column({
                class: 'IonCard',
                name: 'IonCard',
                children: [
                  {
                    class: 'Image',
                    name: `ImageLogo${s}`,
                    src: venue.picture,
                    style: { width: '100%', maxHeight: '300px', objectFit: 'cover' },
                  },
                  {
                    class: 'IonCardSection',
                    name: 'IonCardSection',
                    type: 'content',
                    children: [
                      ...hours,
                      {
                        class: 'Container',
                        name: `cntVideoLink${s}`,
                        className: 'margin-bottom-20',
                        children: [
                          {
                            class: 'IonButton',
                            name: `btnVideo${s}`,
                            label: 'GUARDA IL VIDEO',
                            block: true,
                            opens: venue.video,
                            _on: { onClick: 'guardaVideo' },
                          },
                        ],
                      },
                      {
                        class: 'Container',
                        name: 'cntInfo',
                        children: [
                          heading('Contatti'),
                          contact('lnkTel', venue.phone, callTo(venue)),
                          contact('lnkEmail', venue.email, mailTo(venue)),
                          {
                            class: 'Link',
                            name: 'lnkSito',
                            innerText: ' Come Arrivare',
                            opens: venue.website,
                            style: { textDecoration: 'underline' },
                            _on: { onClick: 'contatta' },
                          },
                        ],
                      },
                    ],
                  },
                ],
              }),
            ],
          },
        ],
        {
          class: 'IonToolbar',
          name: 'SegmentCnt',
          color: 'dark',
          children: [
            {
              class: 'IonSegment',
              name: 'IonSegment',
              children: [
                segmentButton(`Tab1${s}`, venue.segment, 'segment-activated'),
                segmentButton(`Tab2${s}`, 'TRAILS'),
                segmentButton(`Tab3${s}`, 'INFO'),
              ],
            },
          ],
        },
      ),
    ],
  } as const;
};

export const venueMap = <const V extends Venue>(venue: V) =>
  ({
    class: 'Collection',
    name: venue.map as V['map'],
    of: () => Evento,
    autoLoad: false,
    template: venue.template as V['template'],
    fills: { [`TitoloEvento${venue.code}`]: 'Titolo' },
    _on: { onRowComposition: 'componiEvento' },
  }) as const;
