import type { Session } from '../../../server/core/session/session.ts';
import type { Mtb } from '../../documents/mtb.ts';
import { CVDB } from '../../documents/registry.ts';
import { resources } from '../../resources.ts';

/** The address of a bike's picture; without one, that of a drawing. */
export const bikePhoto = (app: Session, { Foto }: Pick<Mtb, 'Foto'>): string =>
  CVDB.Utils.getFoto(app, Foto) || resources.mtb;
