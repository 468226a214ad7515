import type { EventName } from '../../shared/widgets/events.ts';

/** Takes an event that a widget reports by itself out of the listened ones; true when the screen listens to it. */
export function takeEvent(names: string[] | undefined, name: EventName): boolean {
  const place = names?.indexOf(name) ?? -1;
  if (place < 0) return false;
  names!.splice(place, 1);
  return true;
}
