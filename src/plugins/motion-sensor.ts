import type { Command } from '../shared/bridge/phone.ts';
import type { Sensor } from '../web/phone/services.ts';
import { follow } from './follow.ts';

/** What apps may ask a motion sensor of the phone. `textOf` says why it can't be followed. */
export const sensorCommands = <E>(
  sensor: () => Sensor<unknown, E>,
  event: string,
  textOf: (error: E) => string,
): Record<'read' | 'watch' | 'clearWatch', Command> => ({
  read: () => sensor().read(),
  watch: (params, request) =>
    follow(request, event, (tell) => sensor().watch(params, tell, (error) => tell({ error: textOf(error) }))),
  clearWatch: (_, request) => request.release('watch'),
});
