import type { ClubSession } from '../session.ts';
import { clubSheet } from './club-sheet.ts';

/** Sends the club's look to a client that has not got it yet. */
export function defineStyle(app: ClubSession): void {
  if (app.styleDefined) return;
  app.styleDefined = true;
  const css = app.customizeStyle(clubSheet);
  const req = { 'svgdefs.svg': { type: 'svg' } };
  app.sendCommands([{ id: 'loadStyle', cnt: { css, svg: [], req, theme: app.theme } }]);
  app.device.sendViewport();
}
