import type { Waiting } from '../../../shared/coroutine.ts';
import type { Checked, ElementOf } from '../../../server/core/ui/definition.ts';
import type { Collection } from '../../../server/documents/collection.ts';
import { Giro } from '../../documents/giro.ts';
import { CVDB } from '../../documents/registry.ts';
import type { ClubScreen } from '../screen.ts';
import { newest } from '../shared/newest.ts';
import { columnWidth, page } from '../shared/page.ts';

/** A page with all rides of the catalogue, and a field that finds them by title: it calls `cerca` and `svuota`. */
export const searchPage = <
  const N extends string,
  const C extends readonly unknown[],
  const B extends readonly unknown[],
>(
  bar: N,
  content: C & Checked<C>,
  ...besideTitle: B & Checked<B>
) => {
  const { children, ...whole } = page(bar, 'Giri', content, ...besideTitle);
  const [{ children: bars, ...header }, list] = children;
  return { ...whole, children: [{ ...header, children: [...bars, searchbar] }, list] } as const;
};

const searchbar = {
  class: 'IonSearchbar',
  name: 'Searchbar',
  placeholder: 'Cerca un giro',
  cancelText: 'Annulla',
  style: columnWidth,
  _on: { onChange: 'cerca', onInput: 'svuota' },
} as const;

/** Where a ride's title and the beginning of its description stand. */
export const rideTexts = [
  { class: 'IonText', name: 'Title', type: 'h2', className: 'font-weight-600' },
  { class: 'IonText', name: 'Text', textColor: 'vibrant', className: 'text-nowrap' },
] as const;

/** The rides, each in a copy of the template; the screen has the method `componiGiro`. */
export const rideMap = <const T extends string>(template: T) =>
  ({
    class: 'Collection',
    name: 'dmGiri',
    of: () => Giro,
    template,
    fills: { Title: 'Titolo', 'Text.innerHTML': 'Descrizione' },
    _on: { onRowComposition: 'componiGiro' },
  }) as const;

interface RideList extends ClubScreen {
  readonly Searchbar: ElementOf<typeof searchbar>;
  readonly dmGiri: Collection<Giro>;
}

/** Shows all rides again, whatever stands in the field. The rides from before stay until the new ones are there. */
export function* loadRides(screen: RideList): Waiting<void> {
  const { app, dmGiri } = screen;
  const isNewest = newest(screen, 'rides');
  try {
    const rides = yield* CVDB.Giro.loadCollection(app, {}, { orderBy: 'Titolo' });
    if (isNewest()) dmGiri.collection = rides;
  } catch (error) {
    if (isNewest()) dmGiri.clear();
    throw error;
  }
}

export const search = ({ app, dmGiri, Searchbar }: RideList): void =>
  CVDB.Utils.filtraGiri(app, dmGiri.collection, Searchbar.value ?? '');

/** While somebody types nothing is searched, but an empty field shows all rides at once. */
export function searchNothing(screen: RideList): void {
  if (!screen.Searchbar.value) search(screen);
}
