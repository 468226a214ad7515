import { state } from '../server/core/process/state.ts';
import { setSessionClass } from '../server/core/session/session.ts';
import { ClubSession } from './session.ts';
import './screens/welcome.ts';

/** The club's classes, in the order in which they are loaded. */
setSessionClass(ClubSession);
state.info = { id: 'club', buildName: 'club' };
