import { state } from '../../src/server/core/process/state.ts';
import { setSessionClass } from '../../src/server/core/session/session.ts';
import { buildInfo } from './build-info.ts';
import { ShelfSession } from './session.ts';
import './schema.ts';
import './book.ts';
import './shelf.ts';
import './book-form.ts';

setSessionClass(ShelfSession);
state.info = buildInfo;
