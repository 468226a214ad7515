import type { Below, Checked, Named } from '../../../server/core/ui/definition.ts';
import type { RemElem } from '../../../server/core/ui/rem-elem.ts';
import type { Session } from '../../../server/core/session/session.ts';
import type { Evento } from '../../documents/evento.ts';
import { CVDB } from '../../documents/registry.ts';
import { resources } from '../../resources.ts';
import { difficultyClasses, difficultyOf } from '../../rules/difficulty.ts';
import { dayLine, type Format } from '../../rules/event-text.ts';
import { webAddress } from '../../rules/web-address.ts';
import { directionsTo } from '../../session/show.ts';
import type { ClubScreen } from '../screen.ts';
import { photoAddress } from '../shared/open-photo.ts';
import { stripStyle } from '../shared/page.ts';

/** What the screens about one event have in common: its picture, its title, its days and the figures of its ride. */

export const picture = {
  class: 'Image',
  name: 'Image',
  alt: "La foto dell'evento",
  style: { width: '100%' },
  _on: { onClick: 'apriFoto' },
} as const;

/** A strip of the picture, for screens on which it is not the main thing. */
export const pictureStrip = {
  ...picture,
  style: stripStyle,
} as const;

export const titleAndDays = [
  { class: 'IonText', name: 'Title', type: 'h2', className: 'font-bold' },
  { class: 'IonText', name: 'Data' },
] as const;

/** The event in short, with more about it. */
export const summary = <const D extends readonly unknown[]>(...details: D & Checked<D>) =>
  ({
    class: 'IonCard',
    name: 'IonCard',
    children: [
      pictureStrip,
      {
        class: 'IonCardSection',
        name: 'Content',
        type: 'content',
        children: [...titleAndDays, ...details],
      },
    ],
  }) as const;

export const heading = <const N extends string>(name: N, innerText: string) =>
  ({
    class: 'IonText',
    name,
    type: 'h3',
    textColor: 'primary',
    className: 'font-weight-600',
    style: { flex: '0 0 100%', marginTop: '16px' },
    innerText,
  }) as const;

/** A name, with what it stands for at the other side. */
export const figure = <const N extends string>(label: string, name: N) =>
  ({
    class: 'IonRow',
    children: [
      {
        class: 'IonCol',
        children: [{ class: 'IonText', textColor: 'vibrant', className: 'margin-0', innerText: label }],
      },
      {
        class: 'IonCol',
        children: [{ class: 'IonText', name, className: 'margin-0 text-right' }],
      },
    ],
  }) as const;

/** How hard a ride is for the legs, and for the hands. */
export const gradeIcons = [
  { class: 'IonIcon', name: 'Mtb1', icon: 'icon-mtb-up' },
  { class: 'IonIcon', name: 'Mtb2', icon: 'icon-mtb-down' },
] as const;

export const rideFigures = [
  heading('TitoloInfo', 'Info'),
  {
    class: 'IonGrid',
    name: 'IonGrid',
    className: 'grid-no-gutter',
    children: [
      figure('Durata', 'Durata'),
      figure('Km', 'Km'),
      figure('Dislivello positivo', 'DislivelloPositivo'),
      figure('Dislivello negativo', 'DislivelloNegativo'),
      figure('Difficoltà tecnica', 'DifficoltaTecnica'),
      figure('Difficoltà fisica', 'DifficoltaFisica'),
    ],
  },
  {
    class: 'Container',
    name: 'Difficolta',
    className: 'text-center font-xlarge',
    children: gradeIcons,
  },
] as const;

export const figureColumns = {
  Title: 'Titolo',
  Durata: 'Durata',
  Km: 'Km',
  DislivelloPositivo: 'DislivelloPositivo',
  DislivelloNegativo: 'DislivelloNegativo',
} as const;

/** A block that opens the way to a place. */
export const place = <
  const N extends string,
  const T extends string,
  const H extends string,
  const B extends readonly unknown[],
>(
  name: N,
  text: T,
  handler: H,
  ...before: B & Checked<B>
) =>
  ({
    class: 'Container',
    name,
    style: { display: 'flex', flexWrap: 'wrap', alignItems: 'center' },
    _on: { onClick: handler },
    children: [
      ...before,
      { class: 'IonText', name: text, className: 'margin-0', style: { flex: '1 1 60%' } },
      {
        class: 'Image',
        name: 'Maps',
        src: resources.maps,
        alt: 'Apri la mappa',
        style: { width: '38px', height: '38px', marginLeft: '12px' },
      },
    ],
  }) as const;

/** Shows or hides elements by their names. */
export function showParts<const N extends string>(
  screen: { readonly [M in NoInfer<N>]: { visible: boolean } },
  parts: Readonly<Record<N, boolean>>,
): void {
  for (const name of Object.keys(parts) as N[]) screen[name].visible = parts[name];
}

interface Place {
  visible: boolean;
  opens: string;
  Maps: { visible: boolean };
}
/** A place without a point on the map is only a text, and one without a text is nothing. */
export function showPlace(
  block: Place,
  text: string | null,
  latitude: number | null,
  longitude: number | null,
): void {
  block.visible = Boolean(text);
  block.opens = directionsTo(latitude, longitude);
  block.Maps.visible = Boolean(block.opens);
}

/** A button that leads to another page, if there is one. */
export function showLink(button: { visible: boolean; opens: string }, link: string | null): void {
  button.opens = webAddress(link) ?? '';
  button.visible = Boolean(button.opens);
}

export const formatOf =
  ({ locale }: Session): Format =>
  (date, pattern) =>
    date ? locale.moment(date).format(pattern) : '';

type Head = ClubScreen & Named<typeof picture | (typeof titleAndDays)[number]>;
type Figures = Named<Below<(typeof rideFigures)[number]>>;

export function showHead({ app, Image, Data }: Head, event: Evento): void {
  Image.visible = Boolean(event.FileFoto); // a browser would show its name beside a torn picture
  if (event.FileFoto) Image.src = CVDB.Utils.getFoto(app, event.FileFoto);
  Image.opens = photoAddress(app, event.FileFoto);
  Data.innerText = dayLine(event, formatOf(app));
}

/** An event, or a ride of the catalogue. */
type Graded = Pick<Evento, 'DifficoltaTecnica' | 'DifficoltaFisica'>;

/** An unknown grade leaves the text as it was. */
export function showGrades({ DifficoltaTecnica, DifficoltaFisica }: Figures, event: Graded): void {
  for (const [element, grade] of [
    [DifficoltaTecnica, event.DifficoltaTecnica],
    [DifficoltaFisica, event.DifficoltaFisica],
  ] as const) {
    const { text, className } = difficultyOf(grade);
    colour(element, className);
    if (text) element.innerText = text;
  }
}
export function colourIcons({ Mtb1, Mtb2 }: Pick<Figures, 'Mtb1' | 'Mtb2'>, event: Graded): void {
  colour(Mtb1, difficultyOf(event.DifficoltaFisica).className);
  colour(Mtb2, difficultyOf(event.DifficoltaTecnica).className);
}
function colour(element: RemElem, className: string): void {
  for (const other of difficultyClasses) if (other !== className) element.removeClass(other);
  element.addClass(className);
}
