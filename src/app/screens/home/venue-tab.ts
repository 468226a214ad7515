import type { Waiting } from '../../../shared/coroutine.ts';
import type { RemElem } from '../../../server/core/ui/rem-elem.ts';
import type { EventList } from '../shared/event-row.ts';
import { withLoading } from '../../popups/loading.ts';
import { newest } from '../shared/newest.ts';
import { upcomingEvents } from '../shared/upcoming-events.ts';
import type { Home } from './home.ts';
import { callTo, mailTo, quarzeno, valdessa, type Venue } from './venues.ts';

/** The venue in whose tab an element stands. */
export const venueAround = (home: Home, element: RemElem): Venue =>
  element.isChildOf(home.TabQuarzeno) ? quarzeno : valdessa;

export const venueList = ({ code: letter, picture }: Venue): EventList => ({
  letter,
  picture,
  fullHidesJoin: false,
  unknownType: 'tipo',
});

/** Shows the venue's coming events, and what it is. */
export function* loadVenue(home: Home, venue: Venue): Waiting<void> {
  const isNewest = newest(home, venue.map);
  const events = yield* withLoading(home.app, upcomingEvents(home.app, { Location: venue.code }));
  if (!isNewest()) return;
  home[venue.map].collection = events;
  if (events.length) home[venue.divider].visible = true;
  home[venue.aboutText].innerHTML = venue.description;
}

/** Shows the part of the tab that belongs to a button: they stand in the same order. Gives its place. */
export function showPart(home: Home, venue: Venue, button: RemElem): number {
  const { SegmentCnt } = home[venue.tab].IonPage.IonHeader;
  const buttons = SegmentCnt.IonSegment.elements as unknown as RemElem[];
  const parts = home[venue.tab].IonPage.IonContent.elements as unknown as RemElem[];
  buttons.forEach((one, place) => {
    if (one === button) one.addClass('segment-activated');
    else one.removeClass('segment-activated');
    parts[place]!.visible = one === button;
  });
  const place = buttons.indexOf(button);
  // A page of somebody else's loads when the member wants to see it, and stays.
  if (place === 1) home[venue.trails].src ||= venue.trailMap;
  return place;
}

/** Calls or writes to the venue, or shows the way there. */
export function* contact(home: Home, venue: Venue, { name }: RemElem): Waiting<void> {
  if (name === 'lnkTel') yield* home.app.open(callTo(venue));
  else if (name === 'lnkEmail') yield* home.app.open(mailTo(venue));
  else yield* home.app.open(venue.website, '_blank');
}
