import type { Waiting } from '../../shared/coroutine.ts';
import { CVDB } from '../documents/registry.ts';
import type { Utente } from '../documents/utente.ts';

/** Describes the phone on which the member has logged in, and registers it for push notifications. */
export function* registerPhone(member: Utente): Waiting<void> {
  const app = member.app!;
  const { uuid, name, operatingSystem, operatingSystemVersion, language } = app.device as Record<
    string,
    unknown
  >;
  const phone = new CVDB.Dispositivo(app);
  phone.inserted = true;
  Object.assign(phone, {
    DeviceID: uuid,
    ...(name ? { Nome: name } : {}),
    DataUltimaAttivazione: app.locale.now().toDate(),
    OS: operatingSystem,
    OSVersione: operatingSystemVersion,
    Lingua: language,
    IDUtente: member.Codice,
  });
  phone.TokenNotifiche = yield* CVDB.Utils.registraToken(app);
  yield* member.setDispositivoRemota(phone.intoJSON());
}
