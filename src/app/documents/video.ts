import { publish } from '../../server/core/namespace.ts';
import { holds } from '../../server/documents/define.ts';
import { Video as table } from '../schema/board.ts';
import { documentOf } from './club-document.ts';
import { Utente } from './utente.ts';

export class Video extends documentOf(table, { derived: { DoUtente: holds(() => Utente) } }) {}
publish('CVDB.Video', Video);
